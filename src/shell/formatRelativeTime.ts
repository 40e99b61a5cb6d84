/** "Just now", "5m ago", "3h ago", "2d ago", then the day: "Dec 3". */
export function formatRelativeTime(moment: string | number | Date): string {
  const date = new Date(moment)
  const minutes = Math.floor((Date.now() - date.getTime()) / 60_000)
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `${hours}h ago`
  const days = Math.floor(hours / 24)
  if (days < 7) return `${days}d ago`
  return date.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })
}
