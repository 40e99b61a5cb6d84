/**
 * Parses a number in any country's notation: `1,5`, `1 234.5`, `1.234,5`. Returns null for anything
 * else.
 */
export function parseNumber(text: string): number | null {
  let plain = text
    .trim()
    .replace(/[\s'’_]/g, '')
    .replace(/^\u2212/, '-')
  const lastSeparatorIndex = Math.max(plain.lastIndexOf(','), plain.lastIndexOf('.'))
  const separator = plain[lastSeparatorIndex]
  if (separator) {
    const isGrouping = plain.indexOf(separator) !== lastSeparatorIndex
    const whole = plain.slice(0, lastSeparatorIndex).replace(/[.,]/g, '')
    plain = whole + (isGrouping ? '' : '.') + plain.slice(lastSeparatorIndex + 1)
  }
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null
}

/** Removes rounding errors such as 0.30000000000000004. */
export function withoutRoundingError(value: number) {
  return Number(value.toPrecision(12))
}

/**
 * Returns the nearest value that can be reached from `min` in whole steps without passing `max`.
 */
export function snapToStep(value: number, min: number, max: number, step: number) {
  const maxSteps = Math.floor((max - min) / step + 1e-9)
  const steps = Math.min(maxSteps, Math.max(0, Math.round((value - min) / step)))
  return withoutRoundingError(min + steps * step)
}
