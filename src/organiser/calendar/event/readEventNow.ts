import { addMinutes } from 'date-fns'
import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import { momentOf } from '../days'
import type { CalendarEvent } from '../types'
import { readEvents } from '../useCalendarStore'

/**
 * An event as the hub holds it now. It is looked for where it stood, under whatever title, and by its
 * title wherever somebody has moved it. Undefined when it is gone.
 */
export async function readEventNow(event: CalendarEvent): Promise<CalendarEvent | undefined> {
  const { id, title, startAt, endAt } = event
  const find = async (path: string) =>
    readEvents(await apiJson(path)).find((found) => found.id === id)
  const start = momentOf(startAt)
  const end = endAt ? momentOf(endAt) : start
  const range = {
    startDate: start.toISOString(),
    endDate: (end > start ? end : addMinutes(start, 1)).toISOString(),
  }
  return (
    (await find(withQuery('/calendar', range))) ??
    (title.trim() ? find(apiPath`/calendar/search/${title.trim()}`) : undefined)
  )
}
