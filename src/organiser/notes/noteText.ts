const DAY = 24 * 60 * 60 * 1000

/** A note's words on one line, for its card. */
export function previewText(content: string): string {
  const words = content.replace(/<[^>]*>/g, ' ')
  const { body } = new DOMParser().parseFromString(words, 'text/html')
  return (body.textContent ?? '').replace(/\s+/g, ' ').trim()
}

/** "Today 3:05 PM", "Yesterday", "6 days ago", then the date. */
export function changeLabel(updatedAt: string, now: Date): string {
  const date = new Date(updatedAt)
  const days = Math.max(0, Math.floor((now.getTime() - date.getTime()) / DAY))
  if (Number.isNaN(days)) return ''
  if (days === 0) {
    return `Today ${date.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })}`
  }
  if (days === 1) return 'Yesterday'
  if (days < 7) return `${days} days ago`
  return date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
}
