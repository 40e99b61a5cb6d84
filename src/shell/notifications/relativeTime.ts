import type { MessageKey } from '@/locales'

type Translate = (key: MessageKey) => string

/** As in the rest of the frame, but in the reader's language; older days stay in English. */
export function relativeTime(at: string, now: Date, t: Translate): string {
  const date = new Date(at)
  const minutes = Math.floor((now.getTime() - date.getTime()) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return t('views.notifications.timeJustNow')
  if (minutes < 60) return minutes + t('views.notifications.timeMinutesAgo')
  if (hours < 24) return hours + t('views.notifications.timeHoursAgo')
  if (days < 7) return days + t('views.notifications.timeDaysAgo')
  return date.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })
}
