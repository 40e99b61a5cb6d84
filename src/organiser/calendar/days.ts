import { addDays, addHours, format, startOfDay } from 'date-fns'

/*
 * A day is a text such as 2026-01-31. The start and end of an all-day event can be days or
 * timestamps, depending on which part of the program has saved it: the event dialog sends local
 * midnight and 23:59:59, the calendar view sends days.
 */

const DAY_MS = 24 * 60 * 60 * 1000
const DAY = /^\d{4}-\d\d-\d\d/
/**
 * Matches a day without a time. Some hubs store such a day as midnight in UTC, which matches as
 * well.
 */
const DAY_ONLY = /^\d{4}-\d\d-\d\d(T00:00(:00(\.0+)?)?Z)?$/

export const formatDay = (date: Date) => format(date, 'yyyy-MM-dd')
export const formatTime = (date: Date) => format(date, 'HH:mm')

/**
 * Parses a day or a timestamp. A day begins at local midnight, while `new Date` would take midnight
 * in UTC.
 */
export const parseDate = (text: string) =>
  new Date(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text)

export const isValidDate = (text: string) => !Number.isNaN(parseDate(text).getTime())

export const shiftDay = (day: string, days: number) => formatDay(addDays(parseDate(day), days))

/**
 * Returns the first day of an all-day event. A timestamp is midnight in the time zone where the
 * event was saved. If it isn't midnight on this device, take the UTC date 13:45 hours later, which
 * is the right day for events that were saved anywhere from UTC−10 to UTC+13:45.
 */
export function firstDayOf(startAt: string): string {
  if (DAY_ONLY.test(startAt)) return DAY.exec(startAt)![0]
  const start = parseDate(startAt)
  if (+start === +startOfDay(start)) return formatDay(start)
  return addHours(start, 13.75).toISOString().slice(0, 10)
}

/** Returns when an event begins, in local time. */
export const localStartOf = ({ allDay, startAt }: { allDay: boolean; startAt: string }) =>
  parseDate(allDay ? firstDayOf(startAt) : startAt)

/**
 * Returns the last day of an all-day event. `endAt` is either 23:59:59 on the last day, or the day
 * after it.
 */
export function lastDayOf(startAt: string, endAt: string | null | undefined): string {
  const first = firstDayOf(startAt)
  if (!endAt || !isValidDate(endAt)) return first
  const days = Math.round((Date.parse(endAt) - Date.parse(startAt)) / DAY_MS)
  return shiftDay(first, Math.max(days, 1) - 1)
}
