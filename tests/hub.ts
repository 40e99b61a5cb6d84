import { expect, test as base, type Locator, type Page } from '@playwright/test'
import { startHub, type RunningHub } from '../hub/server'

export { expect }
export { signIn } from '../scripts/browser'

/**
 * Waits until a dialog that has just opened accepts clicks. Playwright's own `click` does so by
 * itself, but `page.mouse` and simulated touches don't.
 */
export const waitUntilClickable = (dialog: Locator) =>
  dialog.getByRole('button', { name: 'Close', exact: true }).first().click({ trial: true })

/**
 * Waits until a page has connected its socket, because events that the hub emits before are lost.
 */
export const waitForSocket = (hub: RunningHub) =>
  expect.poll(() => hub.hub.io.sockets.sockets.size).toBeGreaterThan(0)

/** Simulates that the user switches to another tab and returns. */
export async function returnToTab(page: Page) {
  for (const state of ['hidden', 'visible']) {
    await page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  }
}

/** Every test has a hub and a home of its own, so that none depends on what another one did. */
export const test = base.extend<{ hub: RunningHub }>({
  // eslint-disable-next-line no-empty-pattern
  hub: async ({}, use) => {
    const hub = await startHub({ simulateActivity: false })
    await use(hub)
    await hub.stop()
  },
  baseURL: ({ hub }, use) => use(hub.url),
})
