/** `3:07`, and `0:00` for what has no length. Minutes aren't carried into hours. */
export function formatDuration(seconds?: number | null): string {
  const whole = seconds && Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
