import { test as base } from '@playwright/test'
import { startHub, type RunningHub } from '../hub/server'

export { expect } from '@playwright/test'
export { signIn } from '../scripts/browser'

/**
 * Every worker has a hub of its own, which serves the built client. Its home lives on from test to
 * test; what it was told and how it was to misbehave does not.
 */
export const test = base.extend<{ cleanHub: void }, { hub: RunningHub }>({
  hub: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const hub = await startHub({ drift: false })
      await use(hub)
      await hub.stop()
    },
    { scope: 'worker' },
  ],
  baseURL: ({ hub }, use) => use(hub.url),
  cleanHub: [
    async ({ hub }, use) => {
      await use()
      hub.faults.clear()
      hub.journal.clear()
    },
    { auto: true },
  ],
})
