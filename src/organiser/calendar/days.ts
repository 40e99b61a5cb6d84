import { addDays, addHours, format } from 'date-fns'

/*
 * A day is a text such as 2026-01-31. Whole-day entries are kept as days or as moments, depending on
 * who wrote them last: the dialog sends midnight and 23:59:59 of this place, the calendar a day.
 */

const DAY_MS = 24 * 60 * 60 * 1000
const DAY = /^\d{4}-\d\d-\d\d/
/** A day alone, also where a hub has made a moment of it. */
const DAY_ONLY = /^\d{4}-\d\d-\d\d(T00:00(:00(\.0+)?)?Z)?$/

export const dayOf = (date: Date) => format(date, 'yyyy-MM-dd')
export const timeOf = (date: Date) => format(date, 'HH:mm')

/** A day means its beginning where we are, not in Greenwich. */
export const momentOf = (text: string) =>
  new Date(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text)

/** Whether a text names a moment or a day at all. */
export const isMoment = (text: string) => !Number.isNaN(momentOf(text).getTime())

export const shiftDay = (day: string, days: number) => dayOf(addDays(momentOf(day), days))

/** A moment means the day whose midnight here is nearest: its writer may live in another zone. */
export function firstDayOf(startAt: string): string {
  if (DAY_ONLY.test(startAt)) return DAY.exec(startAt)![0]
  return dayOf(addHours(momentOf(startAt), 12))
}

/** When an event begins where we are. */
export const beginOf = ({ allDay, startAt }: { allDay: boolean; startAt: string }) =>
  momentOf(allDay ? firstDayOf(startAt) : startAt)

/** The last day that a whole-day entry covers. An end without a time is the day after. */
export function lastDayOf(startAt: string, endAt: string | null | undefined): string {
  const first = firstDayOf(startAt)
  if (!endAt || !isMoment(endAt)) return first
  const days = Math.round((Date.parse(endAt) - Date.parse(startAt)) / DAY_MS)
  return shiftDay(first, Math.max(days, 1) - 1)
}
