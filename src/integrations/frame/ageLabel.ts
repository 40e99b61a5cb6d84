/** Returns "just now", "5m ago", "3h ago" or "2d ago". */
export function ageLabel(since: number, now = Date.now()): string {
  const seconds = Math.floor((now - since) / 1000)
  if (seconds < 60) return 'just now'
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`
  if (seconds < 86_400) return `${Math.floor(seconds / 3600)}h ago`
  return `${Math.floor(seconds / 86_400)}d ago`
}
