const twoDigits = (value: number) => String(value).padStart(2, '0')

/** 5:09 of a minute count is 05:09; from an hour on 1:05:09. */
export function clockText(total: number): string {
  const hours = Math.floor(total / 3600)
  const rest = `${twoDigits(Math.floor((total % 3600) / 60))}:${twoDigits(Math.floor(total % 60))}`
  return hours > 0 ? `${hours}:${rest}` : rest
}
