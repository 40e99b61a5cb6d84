export interface TimeWords {
  now: string
  minutes: string
  hours: string
  days: string
  /** Formats dates that are older than a week. */
  day?: (date: Date) => string
}
const englishWords: TimeWords = { now: 'Just now', minutes: 'm ago', hours: 'h ago', days: 'd ago' }

/**
 * Returns "Just now", "5m ago", "3h ago" or "2d ago". After a week it returns the date, in English
 * whatever language is set: "Dec 3".
 */
export function formatRelativeTime(
  moment: string | number | Date,
  words = englishWords,
  withYear = false,
): string {
  const date = new Date(moment)
  const minutes = Math.floor((Date.now() - date.getTime()) / 60_000)
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return words.now
  if (minutes < 60) return minutes + words.minutes
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return hours + words.hours
  const days = Math.floor(hours / 24)
  if (days < 7) return days + words.days
  if (words.day) return words.day(date)
  return date.toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    year: withYear ? 'numeric' : undefined,
  })
}
