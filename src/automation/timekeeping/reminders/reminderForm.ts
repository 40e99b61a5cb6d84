/*
 * Converts a reminder into editable text fields and back into a request body. The form works in
 * local time while the request carries UTC, so both conversions must run in the same time zone to
 * keep the moment.
 */
import { addMinutes, format } from 'date-fns'
import type { MessageKey } from '@/locales'
import type { Reminder } from '../types'

export interface ReminderForm {
  title: string
  description: string
  /** Local date and time, such as `2026-01-31` and `07:30`. */
  date: string
  time: string
  recurrence: string
  sound: string
}

export const repeatOptions: { label: MessageKey; value: string }[] = [
  { label: 'views.reminders.repeatNone', value: '' },
  { label: 'views.reminders.repeatDaily', value: 'FREQ=DAILY' },
  { label: 'views.reminders.repeatWeekly', value: 'FREQ=WEEKLY' },
  { label: 'views.reminders.repeatMonthly', value: 'FREQ=MONTHLY' },
  { label: 'views.reminders.repeatWeekdays', value: 'FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR' },
]

/**
 * An unreadable `remindAt` leaves date and time empty, because `format` throws for an invalid
 * date. `reminderFieldsOf` then returns null until the user fills them in.
 */
export function reminderFormOf(reminder: Reminder | null, now = new Date()): ReminderForm {
  const dueDate = reminder ? new Date(reminder.remindAt) : addMinutes(now, 30)
  const isValid = !Number.isNaN(dueDate.getTime())
  return {
    title: reminder?.title ?? '',
    description: reminder?.description ?? '',
    date: isValid ? format(dueDate, 'yyyy-MM-dd') : '',
    time: isValid ? format(dueDate, 'HH:mm') : '',
    recurrence: reminder?.recurrence ?? '',
    sound: reminder?.sound ?? 'bell',
  }
}

/**
 * Returns the request's body, or null if a required field is empty. Empty optional fields are left
 * out, and the hub then clears them.
 */
export function reminderFieldsOf(form: ReminderForm) {
  const title = form.title.trim()
  if (!title || !form.date || !form.time) return null
  // A date and time without an offset are read as local time. In UTC+1, `2026-01-31T07:30` becomes
  // `2026-01-31T06:30:00.000Z`.
  return {
    title,
    ...(form.description ? { description: form.description } : {}),
    remindAt: new Date(`${form.date}T${form.time}`).toISOString(),
    ...(form.recurrence ? { recurrence: form.recurrence } : {}),
    sound: form.sound,
  }
}
