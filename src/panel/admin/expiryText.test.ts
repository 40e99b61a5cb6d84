/*
 * Checks with a stopped clock that minutes are rounded: 9.6 gives 10, while 0.4 gives 0, hence
 * "soon".
 */
import { afterEach, expect, test, vi } from 'vitest'
import { expiryText } from './expiryText'

afterEach(() => vi.useRealTimers())

test.each([
  [9.6, 'in 10 min'],
  [0.4, 'soon'],
  [-3, 'soon'],
])('a PIN that runs out in %s minutes expires %s', (minutes, text) => {
  vi.useFakeTimers({ now: 0 })
  expect(expiryText(new Date(minutes * 60_000).toISOString())).toBe(text)
})
