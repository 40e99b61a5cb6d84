const DAY = 24 * 60 * 60 * 1000

/** More than the three lines of a card can hold: to lay out a long note takes seconds. */
const PREVIEW_LENGTH = 1000

/** Returns the first words of a note on one line, for its card. */
export function previewText(content: string): string {
  // In a textarea the parser decodes entities, and takes every other character as it is.
  const page = `<textarea>${withoutTags(content)}`
  const { body } = new DOMParser().parseFromString(page, 'text/html')
  return (body.textContent ?? '').replace(/\s+/g, ' ').trim().slice(0, PREVIEW_LENGTH)
}

export function withoutTags(content: string): string {
  // After the last ">" no tag ends, and the search for one would start again at every "<".
  const end = content.lastIndexOf('>') + 1
  return content.slice(0, end).replace(/<[^>]*>/g, ' ') + content.slice(end)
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
