const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Formats seconds as minutes and seconds, `05:09`, and from an hour on as `1:05:09`. */
export function formatDuration(total: number): string {
  const hours = Math.floor(total / 3600)
  const rest = `${twoDigits(Math.floor((total % 3600) / 60))}:${twoDigits(Math.floor(total % 60))}`
  return hours > 0 ? `${hours}:${rest}` : rest
}
