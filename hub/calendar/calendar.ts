/*
 * Serves calendars and their events, and decides who may see or change them. Each calendar has one
 * owner and a `shared` record that gives other users the right to view or edit. A repeating event
 * is stored once, and `occurrencesIn` works out its occurrences when a range is requested or
 * searched. Routes that change an event go through `writableCalendar` and check the request's
 * fields before they touch the stored event. The lists live in memory and are changed in place.
 */
import { randomUUID } from 'node:crypto'
import type { User } from '@/core/user'
import type { CalendarEvent, UserCalendar } from '@/organiser/calendar/types'
import { appointmentsOfHome, calendarsOfHome, type StoredCalendar } from '../home/appointments'
import { bodyOf, find, flagOf, HubError, textOf, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { holidayCountries, holidaysOf } from './holidays'
import {
  durationBetween,
  isDay,
  occurrencesIn,
  ruleOf,
  textOf as toTimeText,
  timeOf,
  type StoredEvent,
} from './occurrences'

type Body = Record<string, unknown>

/**
 * An update replaces the whole event, so optional fields that the request leaves out are cleared.
 */
const clearedFields = {
  location: undefined,
  description: undefined,
  color: undefined,
  recurrence: undefined,
}

/** The users' calendars and their events. */
export function calendar({ api, home }: Hub) {
  const calendars = calendarsOfHome()
  const events: StoredEvent[] = appointmentsOfHome()

  // Keeps the ids and rights of the people a calendar is shared with out of the response.
  const toResponse = ({ shared: _, ...calendar }: StoredCalendar): UserCalendar => calendar
  const mayRead = ({ userId, shared }: StoredCalendar, id: string) => userId === id || id in shared

  /**
   * Returns a calendar that the user may write to. A calendar that the user may not even read is
   * reported as not found, because even its existence is private.
   */
  function writableCalendar(call: RequestContext, id: string): StoredCalendar {
    const { id: userId } = signedInUser(call)
    const readable = calendars.filter((item) => mayRead(item, userId))
    const calendar = find(readable, id, 'Calendar')
    // Someone with the right to view gets past `find` but stops here with a 403, while a stranger
    // has already been told that there is no such calendar.
    const mayWrite = calendar.userId === userId || calendar.shared[userId] === 'edit'
    if (!mayWrite) throw new HubError(403, `You can only look at “${calendar.name}”`)
    return calendar
  }
  // Stricter than `writableCalendar`: the right to edit covers the events, but renaming, deleting
  // and sharing the calendar are left to its owner.
  function ownCalendar(call: RequestContext): StoredCalendar {
    const calendar = writableCalendar(call, call.req.param('id') ?? '')
    if (calendar.userId !== signedInUser(call).id)
      throw new HubError(403, 'This is not your calendar')
    return calendar
  }
  /**
   * Returns the event whose id is in the path, and as `begin` the start of the occurrence that the
   * user opened. For a repeating event, the id ends with `@` and this start.
   */
  function eventOf(call: RequestContext) {
    const [id = '', begin] = (call.req.param('id') ?? '').split('@')
    const event = find(events, id, 'Event')
    // Called only for its check, so whoever gets an event from here may also change it.
    writableCalendar(call, event.calendarId)
    // An id without `@` stands for the event itself, so its own start is used.
    return { event, begin: timeOf(begin ?? event.startAt) }
  }

  api.get('/calendars', (call) => {
    const { id, name } = signedInUser(call)
    // Users without a calendar of their own get a default one when they first ask for the list.
    // Calendars that others share with them don't count.
    if (!calendars.some(({ userId }) => userId === id)) {
      const [firstName = name] = name.split(' ')
      calendars.push(
        newCalendar({ name: firstName, color: '#4285F4', userId: id, isDefault: true }),
      )
    }
    return call.json(calendars.filter((item) => mayRead(item, id)).map(toResponse))
  })
  api.post('/calendars', async (call) => {
    const { id: userId } = signedInUser(call)
    const calendar = newCalendar({ ...calendarFields(await bodyOf(call)), userId })
    calendars.push(calendar)
    return call.json(toResponse(calendar), 201)
  })
  api.put('/calendars/:id', async (call) => {
    const calendar = ownCalendar(call)
    // `calendarFields` returns only the name and the colour, so a request can't change the owner
    // or the sharing. It also throws before anything is assigned.
    return call.json(toResponse(Object.assign(calendar, calendarFields(await bodyOf(call)))))
  })
  api.delete('/calendars/:id', (call) => {
    const calendar = ownCalendar(call)
    if (calendar.isDefault) throw new HubError(409, 'Your default calendar stays')
    calendars.splice(calendars.indexOf(calendar), 1)
    // `filter` makes a copy, so removing events from the original list doesn't make the loop skip
    // any. No event may outlive its calendar, because the search looks up the calendar of each
    // event.
    for (const event of events.filter(({ calendarId }) => calendarId === calendar.id)) {
      events.splice(events.indexOf(event), 1)
    }
    return call.json({ success: true })
  })
  api.post('/calendars/:id/share', async (call) => {
    const calendar = ownCalendar(call)
    const body = await bodyOf(call)
    const { id } = find(home.users, textOf(body, 'userId'), 'User')
    if (body.permission !== 'view' && body.permission !== 'edit') {
      throw new HubError(400, 'permission must be view or edit')
    }
    // Sharing again with the same user replaces the earlier permission.
    calendar.shared[id] = body.permission
    return call.json({ success: true })
  })

  api.get('/calendar', (call) => {
    const { id } = signedInUser(call)
    const { startDate = '', endDate = '', calendarIds } = call.req.query()
    const [from, to] = [new Date(startDate), new Date(endDate)]
    // Written as a negation because comparisons with an invalid date are false. It refuses missing
    // and unreadable dates as well as an empty or reversed range.
    if (!(from < to)) throw new HubError(400, 'startDate and endDate must be a range')
    // Without `calendarIds`, all readable calendars are included. Requested ids that the user may
    // not read are left out without an error.
    const requestedIds = calendarIds?.split(',')
    const visibleCalendars = calendars.filter(
      (item) => mayRead(item, id) && (!requestedIds || requestedIds.includes(item.id)),
    )
    return call.json(
      events
        .filter(({ calendarId }) => visibleCalendars.some((item) => item.id === calendarId))
        .flatMap((event) => occurrencesIn(event, from, to)),
    )
  })
  api.get('/calendar/search/:text', (call) => {
    const { id } = signedInUser(call)
    const text = call.req.param('text').toLowerCase()
    const now = new Date()
    // From 29 February, this gives 1 March of the next year.
    const inAYear = new Date(now.getFullYear() + 1, now.getMonth(), now.getDate())
    return call.json(
      events
        .filter(
          ({ title, location, description, calendarId }) =>
            mayRead(find(calendars, calendarId, 'Calendar'), id) &&
            [title, location, description].some((part) => part?.toLowerCase().includes(text)),
        )
        // Of a repeating event, the search only returns the next occurrence.
        .flatMap((event) =>
          event.recurrence ? occurrencesIn(event, now, inAYear).slice(0, 1) : [event],
        )
        .sort((one, other) => instantOf(one.startAt) - instantOf(other.startAt))
        .slice(0, 20),
    )
  })
  api.post('/calendar', async (call) => {
    const event = { id: randomUUID(), ...eventFields(call, await bodyOf(call)) }
    events.push(event)
    return call.json(event, 201)
  })
  api.put('/calendar/:id', async (call) => {
    const { event, begin } = eventOf(call)
    // Needs write access to the calendar named in the body, after `eventOf` has checked the
    // current one. Moving an event between calendars therefore takes both.
    const fields = eventFields(call, await bodyOf(call))
    const start = timeOf(fields.startAt)
    // The user opened one occurrence of a repeating event, but the change applies to the whole
    // series. So the start of the series moves by the same time as the opened occurrence.
    const shift = durationBetween(begin, start)
    // Say a weekly series starts on 3 March at 9:00, and the user moves the occurrence of 17 March
    // from 9:00 to 10:00. The shift is one hour, so the series now starts on 3 March at 10:00.
    // Without a rule, the event becomes a single one at the start in the request.
    const firstStart = fields.recurrence ? timeOf(event.startAt).add(shift) : start
    // These are the starts of the occurrences left out of the series. They shift too, so that they
    // still point to the same occurrences.
    event.moved = event.moved?.map((time) => toTimeText(timeOf(time).add(shift)))
    // Applies the length of the edited occurrence to the first one. In the example above, an end
    // at 11:30 on 17 March becomes 11:30 on 3 March. An event without an end stays without one.
    const end =
      fields.endAt && toTimeText(firstStart.add(durationBetween(start, timeOf(fields.endAt))))
    // The order matters: the optional fields are cleared first, then the sent ones are filled in,
    // and the times of the series replace those of the opened occurrence.
    Object.assign(event, clearedFields, fields, { startAt: toTimeText(firstStart), endAt: end })
    // Answers with the opened occurrence as the client sent it, not with the first one of the
    // series.
    return call.json({ ...fields, id: call.req.param('id') })
  })
  api.patch('/calendar/:id/move', async (call) => {
    const { event, begin } = eventOf(call)
    const span = spanOf(await bodyOf(call))
    // A start without a time means that the event was dragged to the row of all-day events.
    const changes = { ...span, allDay: isDay(span.startAt) }
    if (!event.recurrence) return call.json(Object.assign(event, changes))
    // Only this occurrence moves: it is left out of the series and becomes an event of its own.
    event.moved = [...(event.moved ?? []), toTimeText(begin)]
    // Copies the title, calendar and other details, but takes a new id and drops the rule and the
    // left-out starts, so that the copy doesn't repeat.
    const movedEvent = {
      ...event,
      ...changes,
      id: randomUUID(),
      recurrence: undefined,
      moved: undefined,
    }
    events.push(movedEvent)
    return call.json(movedEvent)
  })
  api.delete('/calendar/:id', (call) => {
    const { event } = eventOf(call)
    // Removes the whole series, even if the id names one occurrence. Occurrences that were moved
    // before are separate events and stay.
    events.splice(events.indexOf(event), 1)
    return call.json({ success: true })
  })

  api.get('/holidays/countries', (call) => call.json(holidayCountries))
  api.get('/holidays/:country/:year', (call) => {
    const { country, year } = call.req.param()
    // A year that isn't four digits gives false without asking `holidaysOf`, and ends in the same
    // 404 as an unknown country.
    const days = /^\d{4}$/.test(year) && holidaysOf(country, Number(year))
    if (!days) throw new HubError(404, 'No holidays are known for this country and year')
    return call.json(days)
  })

  // Turns a request into the fields of an event, for new and updated events alike. It throws on
  // the first problem and stores nothing itself.
  function eventFields(call: RequestContext, body: Body): Omit<CalendarEvent, 'id'> {
    const calendar = writableCalendar(call, textOf(body, 'calendarId'))
    if (calendar.type === 'holiday') throw new HubError(403, `“${calendar.name}” is kept elsewhere`)
    const optional = (name: 'location' | 'description' | 'color' | 'recurrence') => {
      // Leaves the key out altogether instead of setting it to undefined.
      if (body[name] === undefined) return {}
      return { [name]: textOf(body, name) }
    }
    const fields = {
      title: textOf(body, 'title'),
      calendarId: calendar.id,
      ...spanOf(body),
      allDay: flagOf(body, 'allDay'),
      ...optional('location'),
      ...optional('description'),
      ...optional('color'),
      ...optional('recurrence'),
    } as Omit<CalendarEvent, 'id'>
    try {
      // The result isn't used: the call only shows whether the rule can be read. The empty id is
      // there because `ruleOf` takes a whole event.
      if (fields.recurrence) ruleOf({ ...fields, id: '' })
    } catch {
      throw new HubError(400, 'recurrence is no rule')
    }
    return fields
  }
}

const newCalendar = (
  fields: Pick<StoredCalendar, 'name' | 'color' | 'userId' | 'isDefault'>,
): StoredCalendar => ({ id: randomUUID(), type: 'personal', shared: {}, ...fields })

function calendarFields(body: Body) {
  const color = textOf(body, 'color')
  if (!/^#[\da-f]{6}$/i.test(color)) throw new HubError(400, 'color must be like #4285F4')
  return { name: textOf(body, 'name').trim(), color }
}

function spanOf(body: Body) {
  const startAt = textOf(body, 'startAt')
  // Null and a missing end both mean that the event has no end.
  const endAt = body.endAt === undefined || body.endAt === null ? null : textOf(body, 'endAt')
  // An end equal to the start is allowed.
  if (endAt && instantOf(endAt) < instantOf(startAt)) {
    throw new HubError(400, 'An event cannot end before it starts')
  }
  // Called for its error alone. Without an end, the comparison above never reads the start.
  instantOf(startAt)
  return { startAt, endAt }
}

/**
 * Turns text into milliseconds that can be compared, and reports unreadable text as a bad request.
 */
function instantOf(text: string): number {
  try {
    return timeOf(text).epochMilliseconds
  } catch {
    throw new HubError(400, `${text} is no time`)
  }
}

/** Returns the signed-in user. Wall panels are refused, since they have no calendars. */
function signedInUser(call: RequestContext): User {
  const user = call.get('user')
  if (!user) throw new HubError(403, 'Only people have calendars')
  return user
}
