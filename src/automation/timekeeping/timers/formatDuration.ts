const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Formats seconds as minutes and seconds, `05:09`, and from an hour on as `1:05:09`. */
export function formatDuration(totalSeconds: number): string {
  const hours = Math.floor(totalSeconds / 3600)
  const minutesAndSeconds = `${twoDigits(Math.floor((totalSeconds % 3600) / 60))}:${twoDigits(Math.floor(totalSeconds % 60))}`
  return hours > 0 ? `${hours}:${minutesAndSeconds}` : minutesAndSeconds
}
