import { addMinutes } from 'date-fns'
import { apiPath, withQuery } from '@/core/apiPath'
import { heldNow, saysSame } from '@/core/ownChanges'
import { apiJson } from '@/core/transport'
import { momentOf } from '../days'
import type { CalendarEvent, EventBody } from '../types'
import { readEvents } from '../useCalendarStore'

export const pathOfEvent = ({ id }: CalendarEvent) => apiPath`/calendar/${id}`

const isAt = (event: CalendarEvent, startAt: string) =>
  +momentOf(event.startAt) === +momentOf(startAt)
const readWhere = async (path: string) => readEvents((await heldNow(() => apiJson(path))) ?? [])

/** Asks for what stands in the calendar at the time of an event. */
function pathOfTime({ startAt, endAt }: Pick<EventBody, 'startAt' | 'endAt'>) {
  const start = momentOf(startAt)
  const end = endAt ? momentOf(endAt) : start
  return withQuery('/calendar', {
    startDate: start.toISOString(),
    endDate: (end > start ? end : addMinutes(start, 1)).toISOString(),
  })
}

/**
 * An event as the hub holds it now. It is looked for where it stood, under whatever title, and by its
 * title wherever somebody has moved it. Undefined when it is gone.
 */
export async function readEventNow(event: CalendarEvent): Promise<CalendarEvent | undefined> {
  const { id, title, startAt, endAt, allDay, recurrence } = event
  const find = async (path: string) => {
    const same = (await readWhere(path)).filter((item) => item.id === id)
    // Hubs may give one id to all the times that an event comes again.
    return same.find((item) => isAt(item, startAt)) ?? same[0]
  }

  const there = await find(pathOfTime(event))
  if (there || !title.trim()) return there
  const elsewhere = await find(apiPath`/calendar/search/${title.trim()}`)
  // A search brings the next time of what comes again, which says nothing of when this one is.
  return elsewhere && recurrence ? { ...elsewhere, startAt, endAt, allDay } : elsewhere
}

/**
 * The event that a change has left there, if the hub made it unheard. Hubs may name each time that an
 * event comes again by its hour: it then has another id, and a change under the old one moves it again.
 */
export const readChangedEvent = async (body: EventBody): Promise<CalendarEvent | undefined> =>
  (await readWhere(pathOfTime(body))).find(
    (item) =>
      isAt(item, body.startAt) &&
      saysSame(
        [item.title, item.calendarId, item.recurrence],
        [body.title, body.calendarId, body.recurrence],
      ),
  )
