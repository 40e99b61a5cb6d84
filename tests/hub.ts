import { expect, test as base, type Browser, type Locator, type Page } from '@playwright/test'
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

/**
 * Tests press faster than people do. So that the app doesn't take two of their presses for a double
 * press, moving the mouse or scrolling ends it, as a swipe does.
 */
export function separatePresses() {
  const options = { capture: true, passive: true }
  // During a drag, `pointercancel` would cancel the drag.
  let isPressed = false
  const endDoublePress = () => isPressed || dispatchEvent(new Event('pointercancel'))
  addEventListener('pointerdown', () => (isPressed = true), options)
  addEventListener('pointerup', () => (isPressed = false), options)
  addEventListener('pointercancel', () => (isPressed = false), options)
  addEventListener('scroll', endDoublePress, options)
  const onMove = ({ pointerType }: PointerEvent) => pointerType === 'mouse' && endDoublePress()
  addEventListener('pointermove', onMove, options)
}

/** Every test has a hub and a home of its own, so that none depends on what another one did. */
export const test = base.extend<{ hub: RunningHub }, { browser: Browser }>({
  browser: [
    async ({ browser }, use) => {
      const newContext = browser.newContext.bind(browser)
      browser.newContext = async (options) => {
        const context = await newContext(options)
        await context.addInitScript(separatePresses)
        return context
      }
      await use(browser)
    },
    { scope: 'worker' },
  ],
  // eslint-disable-next-line no-empty-pattern
  hub: async ({}, use) => {
    const hub = await startHub({ simulateActivity: false })
    await use(hub)
    await hub.stop()
  },
  baseURL: ({ hub }, use) => use(hub.url),
})
