/**
 * Turns a reading into text: 21.456 becomes "21.46" and true "On". An object with a `value` is
 * unwrapped recursively; other objects become JSON.
 */
export function valueText(value: unknown): string {
  if (value === undefined || value === null) return '--'
  if (typeof value === 'number') return Number.isInteger(value) ? String(value) : value.toFixed(2)
  if (typeof value === 'boolean') return value ? 'On' : 'Off'
  if (typeof value !== 'object') return String(value)
  return 'value' in value ? valueText(value.value) : JSON.stringify(value)
}

export const withUnit = (text: string, unit?: string | null) => (unit ? `${text} ${unit}` : text)
