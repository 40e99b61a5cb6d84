export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value))

/** Where a value stands in a range, 0 to 1; 0 in a range without extent. */
export const shareOf = (value: number, low: number, high: number) =>
  high > low ? clamp((value - low) / (high - low), 0, 1) : 0

export const oneDecimal = (value: number) => (Math.round(value * 10) / 10).toFixed(1)

/** A reading as a number, if it is one. */
export function numberOf(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/** Degrees or percent as people read them: hubs also send 21.599999999999998. */
export function hundredthsOf(value: unknown): number | null {
  const number = numberOf(value)
  return number === null ? null : Math.round(number * 100) / 100
}
