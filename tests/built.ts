import { ensureBuilt } from '../scripts/prepare.mjs'

/**
 * Builds the client into `dist/` before the tests, if that build is missing or older than its
 * sources.
 */
export default ensureBuilt
