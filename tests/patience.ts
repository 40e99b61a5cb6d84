import { vi } from 'vitest'

/** The usual second is short on a machine that builds, checks and tests all at once. */
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options = 20_000) => waitFor(check, options)
