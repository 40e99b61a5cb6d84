import { vi } from 'vitest'

/**
 * Raises the default timeout of one second, which is too short while a build and other checks run
 * at the same time.
 */
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options = 20_000) => waitFor(check, options)

/**
 * Node 25 and later have a `localStorage` of their own, which hides the one of the simulated
 * browser. Tests without a browser keep what Node has.
 */
const { jsdom } = globalThis as { jsdom?: { window: Window } }
if (jsdom) {
  const { localStorage, sessionStorage } = jsdom.window
  for (const [name, value] of Object.entries({ localStorage, sessionStorage }))
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
}
