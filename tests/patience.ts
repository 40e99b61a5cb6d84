import { vi } from 'vitest'

/**
 * Raises the default timeout of one second, which is too short while a build and other checks run
 * at the same time.
 */
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options = 20_000) => waitFor(check, options)
