/*
 * Checks which typed texts become links, using the fallback for browsers that lack `URL.canParse`.
 */
import { expect, test, vi } from 'vitest'
import { linkAddress } from './links'

test.each([
  ['home.example/plan', 'https://home.example/plan'],
  ['anna@home.example', 'mailto:anna@home.example'],
  ['tel:041555017', 'tel:041555017'],
  ['041555017', 'tel:041555017'],
  ['+386 (41) 555-017', 'tel:+38641555017'],
  ['192.168.1.5', 'https://192.168.1.5'],
  ['javascript:alert(1)', null],
  ['home.example:99999', null],
  ['two words', null],
])('%s links to %s, also in a browser without URL.canParse', (typed, address) => {
  // The subclass keeps the real `URL` unchanged: setting `canParse` on it only hides the inherited
  // method.
  vi.stubGlobal('URL', class extends URL {})
  Object.assign(URL, { canParse: undefined })
  expect(linkAddress(typed)).toBe(address)
  vi.unstubAllGlobals()
})
