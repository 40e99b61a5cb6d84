/*
 * Builds the household's calendars and events anew on each call, so the dates move along with the
 * current day. An event refers to its calendar only by `calendarId`, which has to match an id
 * given in `calendarsOfHome`. `appointmentsOfHome` reads the clock once, derives day offsets from
 * it and hands them to two local helpers, one for timed and one for all-day events. Both get their
 * times from `isoTimeOn` and their ids from `idOf`.
 */
import { addDays, format } from 'date-fns'
import type { CalendarEvent, UserCalendar } from '@/organiser/calendar/types'

/*
 * The household's calendars and this month's events. Days are counted from today or from this
 * Monday.
 */

export interface StoredCalendar extends UserCalendar {
  /** Other users who may see or edit the calendar, by user id. */
  shared: Record<string, 'view' | 'edit'>
}

export const calendarsOfHome = (): StoredCalendar[] => [
  calendar('anna', 'Anna', '#4285F4', 'anna', { isDefault: true }),
  calendar('family', 'Family', '#0F9D58', 'anna', {
    shared: { 'ana-maria': 'edit', jonas: 'view' },
  }),
  calendar('birthdays', 'Birthdays', '#F4B400', 'anna', { shared: { 'ana-maria': 'edit' } }),
  calendar('studio', 'Studio work', '#7B1FA2', 'anna'),
  calendar('ana-maria', 'Ana Maria', '#E91E63', 'ana-maria', {
    isDefault: true,
    shared: { anna: 'view' },
  }),
  calendar('running', 'Running with Jonas', '#FF5722', 'jonas', { shared: { anna: 'edit' } }),
  calendar('school', 'School days off', '#607D8B', 'school', {
    type: 'holiday',
    shared: { anna: 'view', 'ana-maria': 'view' },
  }),
]

function calendar(
  id: string,
  name: string,
  color: string,
  userId: string,
  extraFields: Partial<StoredCalendar> = {},
): StoredCalendar {
  // The extra fields are spread last, so they replace the defaults: the school calendar brings its
  // own `type` and `shared`, but keeps `isDefault: false`.
  return { id, name, color, userId, isDefault: false, type: 'personal', shared: {}, ...extraFields }
}

export function appointmentsOfHome(): CalendarEvent[] {
  const today = new Date()
  // `getDay` counts from Sunday as 0; adding 6 makes Monday 0 and Sunday 6. On a Wednesday, (3 +
  // 6) % 7 = 2 gives -2. On a Sunday the result is -6, so the week that is ending still counts as
  // this week.
  const monday = -((today.getDay() + 6) % 7)
  // The offset of the first of this month: on the 15th it is -14, so `month + 8` is the 9th.
  const month = 1 - today.getDate()

  // Sets the time on the local clock and only then converts it to UTC. `addDays` returns a new
  // date, so `setHours` leaves `today` alone.
  const isoTimeOn = (day: number, time = '00:00:00') => {
    const date = addDays(today, day)
    const [hours, minutes, seconds = 0] = time.split(':').map(Number) as [number, number, number?]
    date.setHours(hours, minutes, seconds, 0)
    return date.toISOString()
  }
  // Start and end share one day, so an event past midnight needs its own `endAt` in `extraFields`.
  const timedEvent = (
    calendarId: string,
    title: string,
    day: number,
    [from, to]: [string, string],
    extraFields: Partial<CalendarEvent> = {},
  ): CalendarEvent => ({
    id: idOf(title),
    calendarId,
    title,
    startAt: isoTimeOn(day, from),
    endAt: isoTimeOn(day, to),
    allDay: false,
    ...extraFields,
  })
  // `count` includes the first day, hence the `- 1`: `monday + 11` with a count of 3 runs from
  // Friday 00:00:00 to Sunday 23:59:59.
  const allDayEvent = (
    calendarId: string,
    title: string,
    first: number,
    count = 1,
    extraFields: Partial<CalendarEvent> = {},
  ): CalendarEvent => ({
    id: idOf(title),
    calendarId,
    title,
    startAt: isoTimeOn(first),
    endAt: isoTimeOn(first + count - 1, '23:59:59'),
    allDay: true,
    ...extraFields,
  })
  /** Returns the part of a recurrence rule that ends the series `day` days after today. */
  const until = (day: number) => `UNTIL=${format(addDays(today, day), 'yyyyMMdd')}T000000Z`
  // A series should start on one of its own weekdays: `monday - 82` is twelve weeks back plus two
  // days, a Wednesday, and goes with `WE`.
  const weekly = (...codes: string[]) => `FREQ=WEEKLY;INTERVAL=1;BYDAY=${codes.join(',')}`
  const yearly = { recurrence: 'FREQ=YEARLY;INTERVAL=1' }

  return [
    allDayEvent('birthdays', 'Mia’s birthday', month + 8, 1, yearly),
    allDayEvent('birthdays', 'Grandma Vida’s birthday', month + 19, 1, yearly),
    timedEvent('family', 'Mia: piano lesson', monday - 82, ['16:00', '16:45'], {
      location: 'Music school, room 12',
      recurrence: weekly('WE'),
    }),
    timedEvent('family', 'Mia: swimming', monday - 84, ['17:30', '18:30'], {
      location: 'City pool',
      description: 'Goggles are in the blue bag',
      recurrence: `${weekly('MO', 'TH')};${until(monday + 17)}`,
    }),
    timedEvent('family', 'Bins to the road', monday - 27, ['19:00', '19:15'], {
      color: '#795548',
      recurrence: 'FREQ=WEEKLY;INTERVAL=2;BYDAY=TU',
    }),
    timedEvent('family', 'Dinner at the Horvats’', monday + 5, ['19:00', '22:30'], {
      location: 'Lipova 4',
    }),
    allDayEvent('family', 'Grandparents stay over', monday + 11, 3),
    timedEvent('family', 'Parents’ evening', monday + 8, ['18:00', '19:30'], {
      location: 'School hall',
    }),
    timedEvent('anna', 'Yoga', monday - 83, ['07:00', '08:00'], { recurrence: weekly('TU') }),
    timedEvent('anna', 'Hairdresser', monday + 4, ['13:15', '14:00']),
    {
      ...timedEvent('anna', 'Dentist, Jonas', 3, ['15:30', '16:15'], { location: 'Dr. Zupan' }),
      id: 'dentist-jonas',
    },
    timedEvent('studio', 'Stand-up', monday - 84, ['09:15', '09:30'], {
      recurrence: 'FREQ=DAILY;BYDAY=MO,TU,WE,TH,FR',
    }),
    timedEvent('studio', 'Hand in the drawings', monday + 3, ['10:00', '12:00']),
    timedEvent('studio', 'Site visit, library', monday + 9, ['08:30', '11:00'], {
      location: 'Trg republike 1',
    }),
    timedEvent('ana-maria', 'Choir', monday - 81, ['20:00', '21:30'], { recurrence: weekly('TH') }),
    timedEvent('ana-maria', 'Early shift', monday + 2, ['06:00', '14:00']),
    allDayEvent('ana-maria', 'Conference in Vienna', monday + 15, 2),
    timedEvent('running', 'Long run', monday - 78, ['08:00', '09:30'], {
      recurrence: weekly('SU'),
    }),
    allDayEvent('school', 'Staff day, no school', monday + 18),
  ]
}

/**
 * 'Site visit, library' becomes `site-visit-library`. Digits are dropped as well, and equal titles
 * give equal ids.
 */
const idOf = (title: string) =>
  title
    .toLowerCase()
    .replace(/[^a-z]+/g, '-')
    .replace(/^-|-$/g, '')
