/*
 * Checks how raw values, ages, KNX addresses and type names of datapoints turn into what the user
 * reads. The tests call the functions directly with small inputs, and only the test of ages needs
 * a fake clock.
 */
import { expect, test, vi } from 'vitest'
import { formatRawValue } from './formatRawValue'
import { knxAddressOf } from './knxAddresses'
import { dptLabel, formatAddressUpdated, formatLastUpdated, matterClusterName } from './labels'

const bytes = (hex: string) => ({ type: 'Buffer', data: [...Buffer.from(hex, 'hex')] })

// The bytes 0c1a have exponent 1 and mantissa 1050, so they give 0.01 * 1050 * 2 = 21.00. As
// floats, 7f800000 is infinity, ffffffff is NaN and 501502f9 is exactly 1e10. None of them is
// below the limit, so they are shown as integers.
test.each([
  [bytes('ff'), '255'],
  [bytes('0c1a'), '21.00'],
  [bytes('879c'), '-1.00'],
  [bytes('8000'), '-20.48'],
  [bytes('7fff'), '670760.96'],
  [bytes('41b40000'), '22.50'],
  [bytes('c1200000'), '-10.00'],
  [bytes('7f800000'), '2139095040'],
  [bytes('ffffffff'), '-1'],
  [bytes('501502f9'), '1343554297'],
  [bytes('01ab0f'), '0x01ab0f'],
  [bytes(''), '0x'],
  [true, 'ON'],
  [false, 'OFF'],
  [0, '0.00'],
  [21.456, '21.46'],
  [null, '-'],
  ['auto', 'auto'],
  [{ a: [1] }, '{"a":[1]}'],
])('the raw value %j is shown as %s', (value, text) => expect(formatRawValue(value)).toBe(text))

test('the age of a value is shown in minutes, then in hours or as a date', () => {
  vi.useFakeTimers({ now: new Date('2026-12-23T12:00:00Z') })
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  // A time in the future has a negative age and counts as "Just now". 1439 minutes are one short
  // of a day, and hours are rounded down to 23.
  expect([ago(-5), ago(1.5), ago(59), ago(1439)].map(formatLastUpdated)).toEqual([
    'Just now',
    '1m ago',
    '59m ago',
    '23h ago',
  ])
  expect(formatAddressUpdated(ago(45))).toBe('45m ago')
  // The expected text is computed, because it depends on the locale and time zone of the machine.
  expect(formatAddressUpdated(ago(61))).toBe(new Date(ago(61)).toLocaleString())
  for (const time of [null, '', 'soon']) {
    expect([formatLastUpdated(time), formatAddressUpdated(time)]).toEqual(['-', '-'])
  }
  vi.useRealTimers()
})

test('a group address is read from both spellings of its fields, and `false` counts as a value', () => {
  const off = knxAddressOf({ knx_address_id: 7, group_address: '1/2/3', currentValue: false })
  expect(off).toMatchObject({ id: '7', groupAddress: '1/2/3', currentValue: false })
  // The newer name wins through `??`, which passes over only null and undefined.
  expect(knxAddressOf({ isReadOnly: false, is_read_only: true }).isReadOnly).toBe(false)
  expect(knxAddressOf({ is_read_only: true, cyclical_read: 30 })).toMatchObject({
    isReadOnly: true,
    cyclicalRead: 30,
  })
})

test('datapoint types and Matter clusters get readable names', () => {
  const types = [[9], ['DPST-1-1'], [null, '5.001'], []]
  expect(types.map(([dptType, dpt]) => dptLabel(dptType, dpt))).toEqual([
    'DPT9',
    'DPST-1-1',
    '5.001',
    '-',
  ])
  expect([6, 0x101].map(matterClusterName)).toEqual(['On/Off', 'Cluster 0x101'])
})
