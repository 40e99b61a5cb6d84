import { addMinutes } from 'date-fns'
import { apiPath, withQuery } from '@/core/apiPath'
import { heldNow } from '@/core/ownChanges'
import { apiJson } from '@/core/transport'
import { momentOf } from '../days'
import type { CalendarEvent } from '../types'
import { readEvents } from '../useCalendarStore'

export const pathOfEvent = ({ id }: CalendarEvent) => apiPath`/calendar/${id}`

/**
 * An event as the hub holds it now. It is looked for where it stood, under whatever title, and by its
 * title wherever somebody has moved it. Undefined when it is gone.
 */
export async function readEventNow(event: CalendarEvent): Promise<CalendarEvent | undefined> {
  const { id, title, startAt, endAt, allDay, recurrence } = event
  const start = momentOf(startAt)
  const end = endAt ? momentOf(endAt) : start
  const range = {
    startDate: start.toISOString(),
    endDate: (end > start ? end : addMinutes(start, 1)).toISOString(),
  }
  const find = async (path: string) => {
    const found = readEvents((await heldNow(() => apiJson(path))) ?? [])
    const same = found.filter((item) => item.id === id)
    // Hubs may give one id to all the times that an event comes again.
    return same.find((item) => +momentOf(item.startAt) === +start) ?? same[0]
  }

  const there = await find(withQuery('/calendar', range))
  if (there || !title.trim()) return there
  const elsewhere = await find(apiPath`/calendar/search/${title.trim()}`)
  // A search brings the next time of what comes again, which says nothing of when this one is.
  return elsewhere && recurrence ? { ...elsewhere, startAt, endAt, allDay } : elsewhere
}
