import { vi } from 'vitest'

/**
 * Raises the default timeout of one second, which is too short while a build and other checks run
 * at the same time.
 */
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options = 20_000) => waitFor(check, options)

/**
 * Node 25 and later have a `localStorage` and a `sessionStorage` of their own. Replace them by those
 * of the simulated browser. Tests without a browser have none, as in older versions of Node.
 */
const { jsdom } = globalThis as { jsdom?: { window: Window } }
for (const name of ['localStorage', 'sessionStorage'] as const) {
  if (jsdom) {
    const value = jsdom.window[name]
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
  } else Reflect.deleteProperty(globalThis, name)
}
