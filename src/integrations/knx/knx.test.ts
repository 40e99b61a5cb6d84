/*
 * Covers the pure helpers behind the KNX pages: how telegram values are formatted, filtered and
 * counted, and how errors, file sizes and token lifetimes are worded. They are called directly
 * with small literals, without a hub or a component.
 */
import { expect, test } from 'vitest'
import { ApiError } from '@/core/transport'
import { requestErrorText } from '../frame/requestErrorText'
import {
  emptyFilter,
  dptText,
  matchesFilter,
  summaryOf,
  valueText,
  type BusTelegram,
} from './monitor/telegrams'
import { remainingLabel } from './remote/useRemoteTokens'
import { fileSize } from './settings/etsImport'

// False and 0 are decoded values in their own right and mustn't fall back to the raw one. Only the
// last row, which has no decoded value, shows "raw".
test.each([
  [false, 'OFF'],
  [0, '0.00'],
  [21.456, '21.46'],
  [{ on: 1 }, '{"on":1}'],
  ['auto', 'auto'],
  [undefined, 'raw'],
])('a decoded value of %j is shown as %s', (decodedValue, text) => {
  const heard = { timestamp: 0, destination: '1/2/3', value: 'raw', protocolData: { decodedValue } }
  expect(valueText(heard)).toBe(text)
})

test("a telegram's datapoint type is shown only if it is known", () => {
  const heard = { timestamp: 0, destination: '1/2/3', value: null }
  expect([valueText(heard), dptText(heard)]).toEqual(['null', ''])
  // The subtype is a text here, which keeps its leading zeros: the number 1 would give "DPT9.1".
  expect(dptText({ ...heard, protocolData: { dptType: 9, dptSubtype: '001' } })).toBe('DPT9.001')
})

test('the filter applies to the telegrams, but not to their counts', () => {
  const telegram = (source: string, apciName: string, payloadHex: string): BusTelegram => ({
    timestamp: 0,
    source,
    destination: '1/2/3',
    apciName,
    payloadHex,
  })
  const all = [telegram('1.1.1', 'Read', ''), telegram('1.1.5', 'Response', '0c1a')]
  const left = (filter: object) => all.filter(matchesFilter({ ...emptyFilter(), ...filter })).length
  // A length of null sets no minimum, so the telegram without a payload passes too.
  expect(left({ minLength: null })).toBe(2)
  // Two hexadecimal digits make a byte: "0c1a" has 2 bytes, enough for this minimum but not for 3.
  expect(left({ minLength: 2 })).toBe(1)
  expect(left({ minLength: 3 })).toBe(0)
  // Each condition fits one of the telegrams, but none fits both.
  expect(left({ source: '1.1.5', apciName: 'Read' })).toBe(0)
  // In order: two telegrams, one read, one other, and three addresses, because the shared
  // destination counts once.
  expect(summaryOf(all).map(({ value }) => value)).toEqual([2, 1, 1, 3])
})

test("a refused ETS project shows the hub's reason, and file sizes are readable", () => {
  const refusal = (data: unknown) =>
    requestErrorText(new ApiError('API error: 422', 422, data), 'Failed')
  expect(refusal({ message: 'Locked', error: 'Failure' })).toBe('Locked')
  expect(refusal({ error: 'Failure' })).toBe('Failure')
  expect(refusal('The project has a password')).toBe('The project has a password')
  // Without a usable reason, the fallback text appears, and an HTML error page counts as none.
  for (const data of [{}, null, '<h1>502 Bad Gateway</h1>']) expect(refusal(data)).toBe('Failed')
  const tooLarge = (data: unknown) =>
    requestErrorText(new ApiError('The file is too large', 413, data), 'Failed')
  expect(tooLarge({ message: 'At most 50 MB' })).toBe('At most 50 MB')
  // For this status, the error's own message comes before the fallback.
  expect(tooLarge(null)).toBe('The file is too large')
  // The steps are 1024, so 1536 bytes are 1.5 KB. Megabytes are the largest unit here, even for
  // 5e9 bytes.
  expect([0, 1536, 1_048_576, 5e9].map(fileSize)).toEqual([
    '0 Bytes',
    '1.5 KB',
    '1 MB',
    '4768.37 MB',
  ])
})

test('the remaining time of a token is shown in its largest unit', () => {
  // Parts of a unit are dropped: 899 seconds are 14 minutes and 59 seconds, shown as "14m".
  expect([0, 59, 899, 7200].map(remainingLabel)).toEqual(['Expired', '59s', '14m', '2h'])
})
