/*
 * Pins the texts shown for device values and for integration mappings, one table of inputs and
 * expected text per function.
 */
import { expect, test } from 'vitest'
import { formatMappingLabel, formatSensorValue } from './valueLabels'

// Null decimals round to a whole number, while undefined gives fractions two decimals. The type
// `object` has no case of its own, so its 0 decimals are ignored.
test.each([
  [null, 'number', 'W', undefined, '--'],
  [{ value: 3 }, 'number', null, undefined, '3'],
  [2.5, 'number', 'W', undefined, '2.50 W'],
  [2.456, 'number', '', 1, '2.5'],
  [21.4, 'number', '°C', null, '21 °C'],
  ['12', 'number', 'W', undefined, '12'],
  [0, 'boolean', null, undefined, '✗ Off'],
  ['off', 'boolean', null, undefined, '✓ On'],
  [{ r: 1 }, 'json', null, undefined, '{"r":1}'],
  [false, 'switch', null, undefined, 'Off'],
  [2.5, 'object', 'W', 0, '2.50 W'],
])('%j as %s with unit %s and %j decimals is shown as %s', (value, type, unit, places, text) =>
  expect(formatSensorValue(value, type, unit, places)).toBe(text),
)

test.each([
  [{ matterRole: 'on_off' }, true, 'On Off'],
  [{ knxRole: 'brightness_status' }, true, 'Brightness'],
  [{ knxRole: 'dimming_value_status' }, false, 'Dimming_value Status'],
  [{}, false, 'state Status'],
  [{ referenceType: 'control' }, false, 'state Control'],
  [{ referenceType: 'attribute', matterRole: 'range' }, false, 'Range'],
] as const)('the mapping %j has the right label', (mapping, isOnlyOne, label) => {
  // The row is spread last, so its own `referenceType` replaces the default `status`.
  const whole = { valueKey: 'state', referenceType: 'status' as const, ...mapping }
  expect(formatMappingLabel(whole, isOnlyOne)).toBe(label)
})
