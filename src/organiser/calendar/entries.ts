import type { EventInput } from '@fullcalendar/vue3'
import { contrastTextColor, DEFAULT_COLOR } from './colors'
import { firstDayOf, lastDayOf, shiftDay } from './days'
import type { CalendarEvent, Holiday, UserCalendar } from './types'

/** An entry for the calendar library. `record` is the event or holiday that it was made from. */
export type CalendarEntry = EventInput & { id: string; title: string } & (
    { kind: 'event'; record: CalendarEvent } | { kind: 'holiday'; record: Holiday }
  )

export function eventEntry(event: CalendarEvent, calendar: UserCalendar | undefined) {
  const color = event.color || calendar?.color || DEFAULT_COLOR
  return {
    id: event.id,
    title: event.title,
    ...spanOf(event),
    allDay: event.allDay,
    color,
    contrastColor: contrastTextColor(color),
    kind: 'event',
    record: event,
  } satisfies CalendarEntry
}

/** For the calendar library, an all-day event ends at the beginning of the day after. */
function spanOf({ allDay, startAt, endAt }: CalendarEvent) {
  if (!allDay) return { start: startAt, end: endAt ?? undefined }
  return { start: firstDayOf(startAt), end: shiftDay(lastDayOf(startAt, endAt), 1) }
}

export const holidayEntry = (holiday: Holiday) =>
  ({
    id: holiday.id,
    title: holiday.title,
    start: firstDayOf(holiday.startAt),
    allDay: true,
    color: holiday.color,
    contrastColor: '#fff',
    editable: false,
    kind: 'holiday',
    record: holiday,
  }) satisfies CalendarEntry
