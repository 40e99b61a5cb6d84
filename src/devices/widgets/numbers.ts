export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value))

/** Returns the position of a value in a range, from 0 to 1. It is 0 if the range is empty. */
export const positionInRange = (value: number, low: number, high: number) =>
  high > low ? clamp((value - low) / (high - low), 0, 1) : 0

export const oneDecimal = (value: number) => (Math.round(value * 10) / 10).toFixed(1)

/** Converts a reading to a number. Returns null if it isn't one. */
export function toNumberOrNull(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/** Rounds a reading to two decimals, because hubs also send numbers such as 21.599999999999998. */
export function toTwoDecimals(value: unknown): number | null {
  const number = toNumberOrNull(value)
  return number === null ? null : Math.round(number * 100) / 100
}
