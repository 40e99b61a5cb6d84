// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { formatDay } from './days'
import { pathOfEvent, readEventNow } from './event/readEventNow'
import { useEventForm } from './event/useEventForm'
import { useCalendarStore } from './useCalendarStore'

/**
 * Shared by the tests below, so what one test changes in the store can still be there in the next.
 */
let store: ReturnType<typeof useCalendarStore>

/**
 * Returns a full hour in local time, counted from today. `setDate` rolls over the end of a month
 * and keeps the local hour when the clocks change, which adding 24-hour steps wouldn't.
 */
const inDays = (days: number, hour = 0) => {
  const date = new Date()
  date.setDate(date.getDate() + days)
  date.setHours(hour, 0, 0, 0)
  return date
}
/**
 * Covers the dates that the tests build with `inDays`, the latest of which is day 14 at 22:00.
 */
const range = [inDays(0), inDays(21)] as const
/**
 * Reads the entries for the view, while `eventsTitled` reads the loaded events behind them.
 */
const titles = () => new Set(store.calendarViewEvents.map(({ title }) => title))
const eventsTitled = (title: string) => store.events.filter((event) => event.title === title)
/**
 * Fields in `more` come last and replace the defaults, so a test names only what matters to it.
 */
const eventBody = (more = {}) => ({
  title: 'Cinema',
  calendarId: 'family',
  startAt: inDays(2, 20).toISOString(),
  endAt: inDays(2, 22).toISOString(),
  allDay: false,
  ...more,
})

runHub()
beforeAll(() => {
  store = useCalendarStore()
})
// The first test ends with another user signed in, so sign in again before loading anything.
beforeEach(async () => {
  await signIn()
  await Promise.all([store.initialize(), store.fetchEvents(...range)])
})

test('the user’s own calendars are listed apart from shared ones', async () => {
  const ids = (list: { id: string }[]) => list.map(({ id }) => id)
  expect(ids(store.ownCalendars)).toEqual(['anna', 'family', 'birthdays', 'studio'])
  expect(ids(store.sharedCalendars)).toEqual(['ana-maria', 'running', 'school'])
  expect(store.defaultCalendar?.id).toBe('anna')

  // Logging out must empty the store at once: the next line checks it without waiting.
  useAuthStore().logout()
  expect([store.calendars, store.events, store.visibleCalendarIds.size]).toEqual([[], [], 0])
  await signIn('ana-maria@home.example')
  await store.initialize()
  expect(store.defaultCalendar?.id).toBe('ana-maria')
  expect(store.getCalendarById('studio')).toBeUndefined()
})

test('showing a hidden calendar loads its events, also for a range that was loaded while it was hidden', async () => {
  store.toggleCalendarVisibility('family')
  expect(titles()).not.toContain('Mia: piano lesson')
  // A fetch leaves out the events of a hidden calendar, so showing it again has to load them for
  // this range.
  await store.fetchEvents(...range)
  expect(eventsTitled('Mia: piano lesson')).toHaveLength(0)
  store.toggleCalendarVisibility('family')
  await vi.waitFor(() => expect(titles()).toContain('Mia: piano lesson'))

  store.toggleCalendarVisibility('family')
  await store.reread()
  expect(titles()).not.toContain('Mia: piano lesson')
  store.toggleCalendarVisibility('family')

  // Unlike `reread`, `fetchCalendars` shows hidden calendars again.
  store.toggleCalendarVisibility('family')
  // Fetching while the calendar is hidden drops its lessons from the store. The last check can
  // then pass only if `fetchCalendars` leads to loading them again.
  await store.fetchEvents(...range)
  await store.fetchCalendars()
  await vi.waitFor(() => expect(titles()).toContain('Mia: piano lesson'))
})

test('all occurrences of a repeated event are shown, and follow a change of one of them', async () => {
  // The event starts on day 2 and repeats every 4 days, which gives days 2, 6, 10 and 14. UNTIL
  // names midnight UTC on day 14, but the occurrence at 20:00 on that day is expected too.
  const until = formatDay(inDays(14)).replaceAll('-', '')
  const recurrence = `FREQ=DAILY;INTERVAL=4;UNTIL=${until}T000000Z`
  await store.createEvent(eventBody({ recurrence }))
  await vi.waitFor(() => expect(eventsTitled('Cinema')).toHaveLength(4))

  // Moving one occurrence leaves the others where they are.
  const second = eventsTitled('Cinema')[1]!
  // Moves the occurrence of day 6 to day 7, and from 20:00 to 18:00.
  const start = inDays(7, 18).toISOString()
  expect(await store.moveEvent(second.id, start, inDays(7, 20).toISOString(), false)).toBe(true)
  await vi.waitFor(() => {
    const starts = eventsTitled('Cinema').map(({ startAt }) => Date.parse(startAt))
    // `sort` without a comparator compares texts. That works here because these millisecond values
    // have the same number of digits.
    expect(starts.sort()).toEqual(
      [inDays(2, 20), inDays(7, 18), inDays(10, 20), inDays(14, 20)].map(Number),
    )
  })

  // A new title applies to all occurrences except the one that was moved, because the hub has made
  // it an event of its own.
  const third = eventsTitled('Cinema').find(
    ({ startAt }) => +new Date(startAt) === +inDays(10, 20),
  )!
  const { id, ...fields } = third
  await store.updateEvent(id, { ...fields, title: 'Theatre' })
  // The three are days 2, 10 and 14. The moved one on day 7 is still called "Cinema".
  await vi.waitFor(() => expect(eventsTitled('Theatre')).toHaveLength(3))

  // When the repeated event is moved by an hour, the occurrence that was moved before must not
  // reappear at its old time.
  const [startAt, endAt] = [inDays(10, 19), inDays(10, 21)].map((date) => date.toISOString())
  await store.updateEvent(id, { ...fields, title: 'Theatre', startAt: startAt!, endAt })
  // Compares only the time of day, such as `T19:00`, because the first occurrence is on another
  // date than the one that was updated.
  await vi.waitFor(() =>
    expect(eventsTitled('Theatre')[0]!.startAt).toContain(startAt!.slice(10, 16)),
  )
  // A fourth one would be the occurrence of day 6, back in the place it was moved away from.
  expect(eventsTitled('Theatre')).toHaveLength(3)
  await store.deleteEvent(eventsTitled('Theatre')[0]!.id)
  await vi.waitFor(() => expect(eventsTitled('Theatre')).toHaveLength(0))
  // Deleting the repeated event leaves the moved occurrence, which needs a deletion of its own.
  await store.deleteEvent(eventsTitled('Cinema')[0]!.id)
})

test('an all-day event that is dropped on an hour gets that time, also if the hub only changes the times', async () => {
  const day = formatDay(inDays(2))
  const fair = (await store.createEvent(
    eventBody({ title: 'Fair', startAt: day, endAt: null, allDay: true }),
  ))!
  const startAt = inDays(2, 15).toISOString()
  const move = `PATCH /calendar/${fair.id}/move`
  // Despite its name, `fail` can also set a successful answer. Here the hub reports the new time
  // but keeps `allDay`, so the move alone isn't enough.
  hub.faults.fail(move, 200, { ...fair, startAt, allDay: true })
  expect(await store.moveEvent(fair.id, startAt, null, false)).toBe(true)
  // Reload first, so that the check sees what the hub has saved.
  await store.reloadEvents()
  const entry = () => store.calendarViewEvents.find(({ title }) => title === 'Fair')
  // The first 19 characters end with the seconds, so it doesn't matter whether the hub writes
  // milliseconds.
  expect(entry()).toMatchObject({
    start: expect.stringContaining(startAt.slice(0, 19)),
    allDay: false,
  })

  hub.faults.fail(move, 200, { ...fair, startAt: day, allDay: false })
  // The opposite direction: the hub again leaves `allDay` as it was, and now the full update that
  // should correct it fails as well. The move must then report failure.
  hub.faults.fail(`PUT /calendar/${fair.id}`, 503)
  expect(await store.moveEvent(fair.id, day, null, true)).toBe(false)
  expect(entry()).toMatchObject({ allDay: false })
  await store.deleteEvent(fair.id)
})

test('a refused change sets the error and leaves the events as they were', async () => {
  const before = [store.calendars, store.events]
  // Either event will do, as long as this user may only view it.
  const shift = eventsTitled('Early shift')[0] ?? eventsTitled('Choir')[0]!
  expect(await store.moveEvent(shift.id, eventBody().startAt, null, false)).toBe(false)
  expect(store.error).toContain('You can only look at')
  // The default start is day 2 at 20:00, so an end on day 0 comes before it.
  expect(await store.createEvent(eventBody({ endAt: inDays(0).toISOString() }))).toBeNull()
  expect(store.error).toBe('An event cannot end before it starts')
  expect(await store.deleteCalendar('anna')).toBe(false)
  expect(await store.updateCalendar('family', { name: '', color: '#0F9D58' })).toBe(false)
  expect([store.calendars, store.events]).toEqual(before)

  // A failed load is recorded in `loadErrors` and must keep the events that were loaded before.
  hub.faults.fail('GET /calendar', 503)
  await store.fetchEvents(...range)
  expect(store.loadErrors.has('events')).toBe(true)
  expect(store.events).toEqual(before[1])
  hub.faults.clear()
  await store.reloadEvents()
  expect(store.loadErrors.size).toBe(0)
})

test('an event without a valid start is left out, and the others are shown', async () => {
  const day = { calendarId: 'family', allDay: true, startAt: '2026-03-02', title: 'Fair' }
  // Only the first has a readable start. Its end "soon" is ignored, so it lasts one day: the last
  // day is 2026-03-02, and the entry ends on the day after, 2026-03-03.
  const answer = [
    { ...day, id: '1', endAt: 'soon' },
    { ...day, id: '2', startAt: null },
    { ...day, id: '3', startAt: 'tomorrow' },
  ]
  hub.faults.fail('GET /calendar', 200, answer)
  await store.fetchEvents(...range)
  const shown = store.calendarViewEvents.filter(({ kind }) => kind === 'event')
  // `toMatchObject` also compares the length of an array, so this fails if one of the other two is
  // shown.
  expect(shown).toMatchObject([{ id: '1', start: '2026-03-02', end: '2026-03-03' }])
})

test('deleting a calendar removes its events', async () => {
  const garden = await store.createCalendar({ name: 'Garden', color: '#0F9D58' })
  await store.createEvent(eventBody({ title: 'Sow peas', calendarId: garden!.id }))
  expect(titles()).toContain('Sow peas')
  // The calendar is shared first, to check that this doesn't prevent its owner from deleting it.
  expect(await store.shareCalendar(garden!.id, 'jonas')).toBe(true)
  expect(await store.deleteCalendar(garden!.id)).toBe(true)
  expect(titles()).not.toContain('Sow peas')
})

test('only the holidays of the selected country are shown, each of them once', async () => {
  const shown = () => store.calendarViewEvents.filter(({ kind }) => kind === 'holiday')
  await store.fetchHolidays('si', 2025)
  // The same country in capitals must not add its holidays a second time.
  await store.fetchHolidays('SI', 2025)
  await store.fetchHolidays('US', 2025)
  expect(shown().filter(({ title }) => title === 'Easter Monday')).toMatchObject([
    { start: '2025-04-21', allDay: true, editable: false },
  ])
  store.holidayCountry = 'US'
  expect(shown().map(({ start }) => start)).toContain('2025-11-27')
  expect(shown().map(({ title }) => title)).not.toContain('Easter Monday')
  store.showHolidays = false
  expect(shown()).toHaveLength(0)
})

test('if all occurrences have the same id, the one that was opened keeps its time', async () => {
  const startAt = inDays(3).toISOString()
  const event = { id: 'daily', ...eventBody({ startAt, endAt: null, recurrence: 'FREQ=DAILY' }) }
  const before = { ...event, startAt: inDays(2).toISOString() }
  // The earlier occurrence comes first in the answer, so taking the first match by id would return
  // "Cinema" on day 2 instead of "Theirs" on day 3.
  hub.faults.fail('GET /calendar', 200, [before, { ...event, title: 'Theirs' }])
  expect(await readEventNow(event)).toMatchObject({ title: 'Theirs', startAt })

  // The search finds only another occurrence, so the event keeps the time that it had when it was
  // opened.
  hub.faults.fail('GET /calendar', 200, [])
  hub.faults.fail('GET /calendar/search/Cinema', 200, [before])
  expect(await readEventNow(event)).toMatchObject({ title: 'Cinema', startAt })
  // If the hub refuses both requests, the event counts as not found, just like a deleted one.
  hub.faults.fail('GET /calendar', 403)
  hub.faults.fail('GET /calendar/search/Cinema', 403)
  expect(await readEventNow(event)).toBeUndefined()
})

test('trying again after a lost response doesn’t move a repeated event twice', async () => {
  const lessons = () => eventsTitled('Mia: piano lesson')
  // A set with a single hour means that the lessons all begin at the same time of day.
  const hours = () => new Set(lessons().map(({ startAt }) => new Date(startAt).getHours()))
  const [lesson] = lessons()
  // There is no component here, so an effect scope owns the form's watchers.
  const { form, save } = effectScope().run(() => useEventForm(lesson!, {}, () => ''))!
  const send = () =>
    save(async (fields, id) => {
      // The store reports a failure by its return value. `save` needs an error instead, otherwise
      // the attempt would look successful.
      if (!(await store.updateEvent(id!, fields))) throw new Error(store.error!)
    })
  form.value.startTime = '10:00'
  // The hub carries out this request, but its response gets lost. The form sees an error although
  // the lessons have moved to 10:00.
  hub.faults.lose(`PUT ${pathOfEvent(lesson!)}`)
  await expect(send()).rejects.toThrow('504')
  await vi.waitFor(() => expect(hours()).toEqual(new Set([10])))
  form.value.startTime = '11:00'
  // Takes the path from the reloaded lesson, because the move may have changed its id.
  hub.faults.fail(`PUT ${pathOfEvent(lessons()[0]!)}`, 503)
  await expect(send()).rejects.toThrow()
  await send()
  await store.reloadEvents()
  expect(hours()).toEqual(new Set([11]))
})

test('trying again after a lost response doesn’t create a second event', async () => {
  const { form, save } = effectScope().run(() => useEventForm(null, {}, () => 'family'))!
  const send = () =>
    save(async (fields, id) => {
      // An id means that an earlier attempt has created the event after all, so it is updated
      // instead of created again.
      const answer = id ? await store.updateEvent(id, fields) : await store.createEvent(fields)
      if (!answer) throw new Error(store.error!)
    })
  // A list rather than a set, so that a second event at the same hour would show.
  const made = () => eventsTitled('Dentist').map(({ startAt }) => new Date(startAt).getHours())
  const startDate = formatDay(inDays(2))
  // The form starts now and ends an hour later, and its end follows these assignments one by one.
  // At 14:20 the end is 15:20; the new date moves it to day 2, and the new time to 11:00.
  Object.assign(form.value, { title: 'Dentist', startDate, startTime: '10:00' })
  hub.faults.lose('POST /calendar')
  await expect(send()).rejects.toThrow('504')
  await vi.waitFor(() => expect(made()).toEqual([10]))
  form.value.startTime = '11:00'
  // After this failure the last body says 11:00, while the hub still has 10:00. The third attempt
  // therefore finds the event only because the form remembers it from the second.
  hub.faults.fail(`PUT ${pathOfEvent(eventsTitled('Dentist')[0]!)}`, 503)
  await expect(send()).rejects.toThrow()
  await send()
  await store.reloadEvents()
  expect(made()).toEqual([11])
})
