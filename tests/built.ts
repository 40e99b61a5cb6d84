import { ensureBuilt } from '../scripts/prepare.mjs'

/** The tests run against the client in `dist/`, which may be missing or older than its sources. */
export default ensureBuilt
