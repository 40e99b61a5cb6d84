import { addMinutes } from 'date-fns'
import { apiPath, withQuery } from '@/core/apiPath'
import { readBeforeSave, isSameValue } from '@/core/mergeOwnChanges'
import { apiJson } from '@/core/transport'
import { parseDate } from '../days'
import type { CalendarEvent, EventBody } from '../types'
import { readEvents } from '../useCalendarStore'

export const pathOfEvent = ({ id }: CalendarEvent) => apiPath`/calendar/${id}`

const startsAt = (event: CalendarEvent, startAt: string) =>
  +parseDate(event.startAt) === +parseDate(startAt)
const fetchEventsAt = async (path: string) =>
  readEvents((await readBeforeSave(() => apiJson(path))) ?? [])

/** Returns the API path that requests all events between `startAt` and `endAt`. */
function pathOfRange({ startAt, endAt }: Pick<EventBody, 'startAt' | 'endAt'>) {
  const start = parseDate(startAt)
  const end = endAt ? parseDate(endAt) : start
  return withQuery('/calendar', {
    startDate: start.toISOString(),
    endDate: (end > start ? end : addMinutes(start, 1)).toISOString(),
  })
}

/**
 * Returns an event as the hub has it now, or undefined if it was deleted. The API can't return a
 * single event, so this requests all events at the event's last known time, and looks for its id.
 * If another user has moved the event, it is found by searching for its title.
 */
export async function readEventNow(event: CalendarEvent): Promise<CalendarEvent | undefined> {
  const { id, title, startAt, endAt, allDay, recurrence } = event
  const find = async (path: string) => {
    const occurrences = (await fetchEventsAt(path)).filter((item) => item.id === id)
    // On some hubs all occurrences of a repeated event have the same id. So prefer the occurrence
    // that still has the old start.
    return occurrences.find((item) => startsAt(item, startAt)) ?? occurrences[0]
  }

  const eventAtOldTime = await find(pathOfRange(event))
  if (eventAtOldTime || !title.trim()) return eventAtOldTime
  const eventByTitle = await find(apiPath`/calendar/search/${title.trim()}`)
  // For a repeated event the search returns its next occurrence. Keep the time of the occurrence
  // that the user has opened.
  return eventByTitle && recurrence ? { ...eventByTitle, startAt, endAt, allDay } : eventByTitle
}

/**
 * Looks for an event that the hub may have saved although the response got lost. On some hubs an
 * occurrence's id contains its time, so an occurrence that was moved has a new id. Without the new
 * id, trying again would send the old id, and move the event twice.
 */
export const readChangedEvent = async (body: EventBody): Promise<CalendarEvent | undefined> =>
  (await fetchEventsAt(pathOfRange(body))).find(
    (item) =>
      startsAt(item, body.startAt) &&
      isSameValue(
        [item.title, item.calendarId, item.recurrence],
        [body.title, body.calendarId, body.recurrence],
      ),
  )
