const DAY_MS = 24 * 60 * 60 * 1000

/**
 * The text of a card is cut off after this length. A card shows only three lines, and the browser
 * would need seconds to lay out a long note.
 */
const PREVIEW_LENGTH = 1000

/** Returns the beginning of a note as plain text, for its card. */
export function previewText(content: string): string {
  // Within a `textarea` the parser only decodes entities and creates no elements.
  const page = `<textarea>${withoutTags(content)}`
  const { body } = new DOMParser().parseFromString(page, 'text/html')
  return (body.textContent ?? '').replace(/\s+/g, ' ').trim().slice(0, PREVIEW_LENGTH)
}

export function withoutTags(content: string): string {
  // Search for tags only up to the last ">", because no tag can end after it. In a text with many
  // "<", the regular expression would otherwise take very long.
  const end = content.lastIndexOf('>') + 1
  return content.slice(0, end).replace(/<[^>]*>/g, ' ') + content.slice(end)
}

/** Returns "Today 3:05 PM", "Yesterday", "6 days ago", or the date. */
export function changeLabel(updatedAt: string, now: Date): string {
  const date = new Date(updatedAt)
  const days = Math.max(0, Math.floor((now.getTime() - date.getTime()) / DAY_MS))
  if (Number.isNaN(days)) return ''
  if (days === 0) {
    return `Today ${date.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })}`
  }
  if (days === 1) return 'Yesterday'
  if (days < 7) return `${days} days ago`
  return date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
}
