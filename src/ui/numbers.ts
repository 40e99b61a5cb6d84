/** Reads what a person types in any country: `1,5`, `1 234.5`, `1.234,5`. Anything else is null. */
export function parseNumber(text: string): number | null {
  let plain = text
    .trim()
    .replace(/[\s'’_]/g, '')
    .replace(/^\u2212/, '-')
  const decimal = Math.max(plain.lastIndexOf(','), plain.lastIndexOf('.'))
  const sign = plain[decimal]
  if (sign) {
    const grouping = plain.indexOf(sign) !== decimal
    const whole = plain.slice(0, decimal).replace(/[.,]/g, '')
    plain = whole + (grouping ? '' : '.') + plain.slice(decimal + 1)
  }
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null
}

/** Binary fractions add up to 0.30000000000000004; nobody wants to read that. */
export function withoutNoise(value: number) {
  return Number(value.toPrecision(12))
}

/** The value on the steps from min to max that is nearest. */
export function snapToStep(value: number, min: number, max: number, step: number) {
  const last = Math.floor((max - min) / step + 1e-9)
  const steps = Math.min(last, Math.max(0, Math.round((value - min) / step)))
  return withoutNoise(min + steps * step)
}
