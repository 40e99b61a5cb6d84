import { addHours } from 'date-fns'
import { formatDay, firstDayOf, lastDayOf, parseDate, shiftDay, formatTime } from '../days'
import type { CalendarEvent, EventBody } from '../types'

export interface EventForm {
  title: string
  calendarId: string
  startDate: string
  startTime: string
  endDate: string
  endTime: string
  allDay: boolean
  location: string
  description: string
  /** Empty to use the calendar's colour. */
  color: string
}

/** The time that the user has selected in the calendar, as days or timestamps. */
export interface Selection {
  startAt: string
  endAt: string
  allDay: boolean
}

/** The times to fill in when the user switches "All day" off. */
const workingHour = { startTime: '09:00', endTime: '10:00' }

const timeFields = (start: Date, end: Date | null) => ({
  startDate: formatDay(start),
  startTime: formatTime(start),
  endDate: end ? formatDay(end) : '',
  endTime: end ? formatTime(end) : '',
})

export function formOfEvent(event: CalendarEvent): EventForm {
  const { title, calendarId, startAt, endAt, allDay, location, description, color } = event
  return {
    title,
    calendarId,
    ...(allDay
      ? {
          startDate: firstDayOf(startAt),
          endDate: endAt ? lastDayOf(startAt, endAt) : '',
          ...workingHour,
        }
      : timeFields(parseDate(startAt), endAt ? parseDate(endAt) : null)),
    allDay,
    location: location ?? '',
    description: description ?? '',
    color: color ?? '',
  }
}

export function formOfSelection(selection: Partial<Selection>, calendarId: string): EventForm {
  const { startAt, endAt, allDay = false } = selection
  const start = startAt ? parseDate(startAt) : new Date()
  const end = endAt ? parseDate(endAt) : addHours(start, 1)
  const startDay = formatDay(start)
  return {
    title: '',
    calendarId,
    ...(allDay
      ? { startDate: startDay, endDate: lastDayOf(startDay, endAt), ...workingHour }
      : timeFields(start, end)),
    allDay,
    location: '',
    description: '',
    color: '',
  }
}

/**
 * Returns the end after the start was moved, so that the event keeps its length. If a field is
 * empty, the end stays as it is.
 */
export function endAfterMove(form: EventForm, oldStart: { startDate: string; startTime: string }) {
  const { startDate, startTime, endDate, endTime } = form
  if (form.allDay) {
    const days = Math.round((+parseDate(startDate) - +parseDate(oldStart.startDate)) / 86_400_000)
    return { endDate: endDate && shiftDay(endDate, days), endTime }
  }
  if (!endDate || !endTime) return { endDate, endTime }
  const movedMs = +toDate(startDate, startTime) - +toDate(oldStart.startDate, oldStart.startTime)
  const end = new Date(+toDate(endDate, endTime) + movedMs)
  return { endDate: formatDay(end), endTime: formatTime(end) }
}

const toDate = (date: string, time: string) => new Date(`${date}T${time}`)

/** Returns the request's body for an event, without its empty fields. */
export function bodyOfEvent(event: CalendarEvent): EventBody {
  const { title, calendarId, startAt, endAt, allDay, location, description, color } = event
  const { recurrence } = event
  return {
    title,
    calendarId,
    startAt,
    ...(endAt && { endAt }),
    allDay,
    ...(location && { location }),
    ...(description && { description }),
    ...(color && { color }),
    ...(recurrence && { recurrence }),
  }
}

/**
 * Returns the request's body for a form. Throws an error for the user if the start is missing or
 * after the end.
 */
export function bodyOfForm(form: EventForm, recurrence: string | undefined): EventBody {
  const { title, calendarId, allDay, location, description, color } = form
  const { start, end } = spanOf(form)
  if (Number.isNaN(+start)) throw new Error('Please enter when the event starts.')
  if (end && end < start) throw new Error("The event can't end before it starts.")
  return {
    title: title.trim(),
    calendarId,
    startAt: start.toISOString(),
    ...(end && { endAt: end.toISOString() }),
    allDay,
    ...(location && { location }),
    ...(description && { description }),
    ...(color && { color }),
    ...(recurrence && { recurrence }),
  }
}

function spanOf({ allDay, startDate, startTime, endDate, endTime }: EventForm) {
  if (allDay) {
    // The form doesn't show the end date of an all-day event, so the user couldn't correct a wrong
    // one. If the end date is before the start date, use the start date instead. Do the same if the
    // end is at most an hour after the start, because a new event ends an hour from now, which late
    // in the evening is the next day.
    const isShort = +toDate(endDate, endTime) - +toDate(startDate, startTime) <= 3_600_000
    const lastDate = endDate < startDate || isShort ? startDate : endDate
    return { start: toDate(startDate, '00:00'), end: endDate ? toDate(lastDate, '23:59:59') : null }
  }
  return {
    start: toDate(startDate, startTime),
    end: endDate && endTime ? toDate(endDate, endTime) : null,
  }
}
