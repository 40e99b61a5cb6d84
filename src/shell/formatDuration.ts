/** Formats seconds as `3:07`. Returns `0:00` if the length is unknown. An hour is `60:00`. */
export function formatDuration(seconds?: number | null): string {
  const wholeSeconds = seconds && Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return `${Math.floor(wholeSeconds / 60)}:${String(wholeSeconds % 60).padStart(2, '0')}`
}
