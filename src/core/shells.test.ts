/*
 * Checks `acceptEndings` and `hasEnding` first without a phone app, then with a stubbed
 * `Capacitor` that makes `isNativeApp` true.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { acceptEndings, hasEnding } from './shells'

afterEach(() => vi.unstubAllGlobals())

test('the phone app offers every file, and checks the ending of the chosen one', () => {
  const endings = '.yavo_backup,.ifc'
  const taken = () => ['House.IFC', 'cat.jpg'].map((name) => hasEnding(new File([], name), endings))
  expect([acceptEndings(endings), ...taken()]).toEqual([endings, true, true])
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  // `House.IFC` passes because its name is lowercased before the comparison.
  expect([acceptEndings(endings), ...taken()]).toEqual(['', true, false])
})
