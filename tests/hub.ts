import { test as base } from '@playwright/test'
import { startHub, type RunningHub } from '../hub/server'

export { expect } from '@playwright/test'
export { signIn } from '../scripts/browser'

/** Every test has a hub and a home of its own, so that none depends on what another one did. */
export const test = base.extend<{ hub: RunningHub }>({
  // eslint-disable-next-line no-empty-pattern
  hub: async ({}, use) => {
    const hub = await startHub({ drift: false })
    await use(hub)
    await hub.stop()
  },
  baseURL: ({ hub }, use) => use(hub.url),
})
