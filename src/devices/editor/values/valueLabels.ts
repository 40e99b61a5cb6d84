/*
 * Turns integration mappings and sensor values into display text, and value types into colour
 * tones. A sensor value is unwrapped first, then its type picks the format, and numbers and other
 * values end in separate helpers.
 */
import type { IntegrationMapping } from '../deviceClasses'

/* Texts for the list of values in the device editor. */

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/**
 * Returns the role of a mapping as its label, followed by "Control" or "Status" if its value has
 * other mappings too.
 */
export function formatMappingLabel(mapping: IntegrationMapping, isOnlyOne: boolean): string {
  const { matterRole, knxRole, valueKey, referenceType } = mapping
  let label = valueKey
  // A Matter role wins over a KNX role, and both win over the value key. `on_off` becomes `On
  // Off`.
  if (matterRole) label = matterRole.split('_').map(capitalized).join(' ')
  else if (knxRole) label = capitalized(knxRole.replace(/_status$/, '').replace(/_control$/, ''))
  if (isOnlyOne || referenceType === 'attribute') return label
  return `${label} ${referenceType === 'control' ? 'Control' : 'Status'}`
}

const tones = { boolean: 'info', number: 'accent', enum: 'warn', string: 'good' } as const

export const valueTypeTone = (valueType = '') =>
  valueType in tones ? tones[valueType as keyof typeof tones] : 'neutral'

export function formatSensorValue(
  value: unknown,
  valueType?: string,
  unit?: string | null,
  decimalPlaces?: number | null,
): string {
  if (value === null || value === undefined) return '--'
  // Unwraps nested values too. Null has to be handled before this, because `in` throws on it.
  if (typeof value === 'object' && 'value' in value) {
    return formatSensorValue(value.value, valueType, unit, decimalPlaces)
  }
  switch (valueType) {
    case 'boolean':
      return value ? '✓ On' : '✗ Off'
    case 'number':
      return typeof value === 'number' ? numberText(value, unit, decimalPlaces) : plainText(value)
    case 'enum':
    case 'string':
    case 'json':
      return plainText(value)
  }
  // Reached for types without a case. Decimal places aren't passed on, so 2.5 becomes `2.50`.
  if (typeof value === 'number') return numberText(value, unit)
  if (typeof value === 'boolean') return value ? 'On' : 'Off'
  return plainText(value)
}

function numberText(value: number, unit?: string | null, decimalPlaces?: number | null) {
  // Undefined and null differ: 3 with undefined stays `3`, but 21.4 with null is rounded to `21`.
  const places = decimalPlaces === undefined && !Number.isInteger(value) ? 2 : decimalPlaces
  const text = places === undefined ? String(value) : value.toFixed(places ?? 0)
  return unit ? `${text} ${unit}` : text
}

function plainText(value: unknown): string {
  if (typeof value !== 'object') return String(value)
  // Circular objects make `JSON.stringify` throw.
  try {
    return JSON.stringify(value)
  } catch {
    return String(value)
  }
}
