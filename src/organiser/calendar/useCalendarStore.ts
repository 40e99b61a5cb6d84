import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef, triggerRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { parseRecords, fillDefaults } from '@/core/parseRecords'
import { onSessionEnd } from '@/core/session'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { createChangeSender, type Endpoint } from './createChangeSender'
import { DEFAULT_COLOR } from './colors'
import { isValidDate } from './days'
import { eventEntry, holidayEntry, type CalendarEntry } from './entries'
import { bodyOfEvent } from './event/eventForm'
import { createHolidayLoader } from './createHolidayLoader'
import type { CalendarEvent, EventBody, SharePermission, UserCalendar } from './types'

const calendarDefaults: Partial<UserCalendar> = { name: '', color: DEFAULT_COLOR, userId: '' }
const eventDefaults: Partial<CalendarEvent> = {
  calendarId: '',
  title: '',
  startAt: '',
  allDay: false,
}

/**
 * Parses events and leaves out those without a valid start, because a single one would break the
 * whole calendar.
 */
export const readEvents = (answer: unknown) =>
  parseRecords<CalendarEvent>(answer, 'id', eventDefaults).filter(({ startAt }) =>
    isValidDate(startAt),
  )

export const readCalendars = async () =>
  parseRecords<UserCalendar>(await apiJson('/calendars'), 'id', calendarDefaults)

/**
 * Returns the old list if the new one is equal, so that the calendar isn't rendered again while the
 * user may be dragging an event.
 */
const keepIfEqual = <T>(oldValue: T, newValue: T) =>
  JSON.stringify(oldValue) === JSON.stringify(newValue) ? oldValue : newValue

type CalendarFields = Pick<UserCalendar, 'name' | 'color'>

/**
 * The household's calendars, and the events of the range on the screen. No function here throws:
 * after a failure `error` has the message, the lists stay as they are, and the result is null,
 * false or an empty list.
 */
export const useCalendarStore = defineStore('calendar', () => {
  const { holidays, availableCountries, showHolidays, holidayCountry, ...holidayLoads } =
    createHolidayLoader()
  const calendars = shallowRef<UserCalendar[]>([])
  const events = shallowRef<CalendarEvent[]>([])
  const visibleCalendarIds = ref(new Set<string>())
  const loading = ref(false)
  const { error, clearError, setError, awaitChange, send } = createChangeSender(reread)
  /** True while the events of a new range are loading. */
  const isRangeLoading = ref(false)
  /**
   * The error messages if the calendars or events couldn't be loaded. A message is removed when a
   * later request succeeds.
   */
  const loadErrors = reactive(new Map<'calendars' | 'events', string>())

  /**
   * The range on the screen, and the ids of the calendars whose events were loaded for it.
   * `loadedCalendarIds` is null if the events of all calendars were loaded.
   */
  let range: [start: Date, end: Date] | null = null
  let loadedCalendarIds: Set<string> | null = null
  const latestRange = latestWins()
  const latestCalendars = latestWins()

  const myId = computed(() => useAuthStore().user?.id ?? '')
  const writableCalendars = computed(() => calendars.value.filter(({ type }) => type !== 'holiday'))
  const ownCalendars = computed(() =>
    writableCalendars.value.filter(({ userId }) => userId === myId.value),
  )
  const sharedCalendars = computed(() =>
    calendars.value.filter(({ userId }) => userId !== myId.value),
  )
  /**
   * The calendar for new events. Only the user's own calendars are searched for the default,
   * because a shared calendar can be the default of its owner.
   */
  const defaultCalendar = computed(
    () =>
      ownCalendars.value.find(({ isDefault }) => isDefault) ??
      ownCalendars.value[0] ??
      writableCalendars.value[0],
  )

  const calendarViewEvents = computed<CalendarEntry[]>(() => {
    const calendarsById = new Map(calendars.value.map((calendar) => [calendar.id, calendar]))
    const country = holidayCountry.value.toUpperCase()
    const shownHolidays = showHolidays.value
      ? holidays.value.filter(({ countryCode }) => countryCode === country)
      : []
    return [
      ...events.value
        .filter(({ calendarId }) => visibleCalendarIds.value.has(calendarId))
        .map((event) => eventEntry(event, calendarsById.get(event.calendarId))),
      ...shownHolidays.map(holidayEntry),
    ]
  })

  async function initialize(): Promise<void> {
    loading.value = true
    await fetchCalendars()
    await holidayLoads.fetchAvailableCountries()
    loading.value = false
  }

  async function fetchCalendars({ keepsHidden = false } = {}): Promise<void> {
    const isLatest = latestCalendars()
    try {
      const answer = await readCalendars()
      if (!isLatest()) return
      const knownIds = new Set(keepsHidden ? calendars.value.map(({ id }) => id) : [])
      calendars.value = keepIfEqual(calendars.value, answer)
      answer
        .filter(({ id }) => !knownIds.has(id))
        .forEach(({ id }) => visibleCalendarIds.value.add(id))
      loadErrors.delete('calendars')
      loadMissingEvents()
    } catch (reason) {
      if (!isLatest()) return
      loadErrors.set('calendars', setError('load calendars', reason))
      console.error('[CalendarStore] fetchCalendars error:', reason)
    }
  }

  async function fetchEvents(start: Date, end: Date): Promise<void> {
    if (+start !== +(range?.[0] ?? 0) || +end !== +(range?.[1] ?? 0)) isRangeLoading.value = true
    range = [start, end]
    const isLatest = latestRange()
    const ids = [...visibleCalendarIds.value]
    try {
      const path = withQuery('/calendar', {
        startDate: start.toISOString(),
        endDate: end.toISOString(),
        calendarIds: ids.join(',') || null,
      })
      const answer = readEvents(await apiJson(path))
      if (!isLatest()) return
      events.value = keepIfEqual(events.value, answer)
      loadedCalendarIds = ids.length > 0 ? new Set(ids) : null
      loadErrors.delete('events')
      loadMissingEvents()
    } catch (reason) {
      if (!isLatest()) return
      loadErrors.set('events', setError('load events', reason))
      console.error('[CalendarStore] fetchEvents error:', reason)
    } finally {
      if (isLatest()) isRangeLoading.value = false
    }
  }

  async function reloadEvents(): Promise<void> {
    if (range) await fetchEvents(...range)
  }

  /** Reloads what other users may have changed. Hidden calendars stay hidden. */
  async function reread(): Promise<void> {
    await fetchCalendars({ keepsHidden: true })
    await reloadEvents()
  }

  /**
   * Loads the range again if a calendar is visible now that was hidden when the range was loaded.
   */
  function loadMissingEvents() {
    const loadedIds = loadedCalendarIds
    if (loadedIds && [...visibleCalendarIds.value].some((id) => !loadedIds.has(id)))
      void reloadEvents()
  }

  function toggleCalendarVisibility(id: string) {
    if (visibleCalendarIds.value.delete(id)) return
    visibleCalendarIds.value.add(id)
    loadMissingEvents()
  }

  const addCalendar = createOnce<CalendarFields, UserCalendar>({
    existing: () => calendars.value,
    read: readCalendars,
    create: (fields) => apiSend('POST', '/calendars', fields),
  })
  async function createCalendar({ name, color }: CalendarFields): Promise<UserCalendar | null> {
    const request = () => addCalendar({ name, color })
    const result = await awaitChange('create calendar', request, (calendar) => {
      const others = calendars.value.filter(({ id }) => id !== calendar.id)
      calendars.value = [...others, calendar]
      visibleCalendarIds.value.add(calendar.id)
      loadedCalendarIds?.add(calendar.id)
    })
    return result && (result.answer ?? { id: '', name, color, userId: myId.value })
  }

  async function updateCalendar(id: string, { name, color }: CalendarFields): Promise<boolean> {
    const result = await send<Partial<UserCalendar>>(
      'update calendar',
      ['PUT', apiPath`/calendars/${id}`],
      { name, color },
      (updatedCalendar) => {
        calendars.value = calendars.value.map((calendar) =>
          calendar.id === id ? { ...calendar, name, color, ...updatedCalendar } : calendar,
        )
      },
    )
    return result !== null
  }

  async function deleteCalendar(id: string): Promise<boolean> {
    const result = await awaitChange(
      'delete calendar',
      () => apiDelete(apiPath`/calendars/${id}`),
      () => {
        calendars.value = calendars.value.filter((calendar) => calendar.id !== id)
        visibleCalendarIds.value.delete(id)
        events.value = events.value.filter(({ calendarId }) => calendarId !== id)
      },
    )
    return result !== null
  }

  async function shareCalendar(
    id: string,
    userId: string,
    permission: SharePermission = 'view',
  ): Promise<boolean> {
    const endpoint: Endpoint = ['POST', apiPath`/calendars/${id}/share`]
    return (await send('share calendar', endpoint, { userId, permission })) !== null
  }

  /**
   * Replaces an event in the list. If the event repeats, all events are reloaded, because only the
   * hub knows its other occurrences.
   */
  function replaceEvent(id: string, answer: CalendarEvent) {
    if (!answer.id) throw new Error('Unexpected response from the hub')
    const newEvent = fillDefaults(answer, eventDefaults)
    const oldEvent = events.value.find((event) => event.id === id)
    events.value = events.value.map((event) => (event.id === id ? newEvent : event))
    if (!oldEvent || oldEvent.recurrence || newEvent.recurrence) void reloadEvents()
  }

  /**
   * Saves a new event and returns it. Its id is empty if the hub responds only "OK".
   */
  async function createEvent(body: EventBody): Promise<CalendarEvent | null> {
    const result = await send<CalendarEvent>(
      'create event',
      ['POST', '/calendar'],
      body,
      (event) => {
        events.value = [...events.value, fillDefaults(event, eventDefaults)]
        if (event.recurrence) void reloadEvents()
      },
    )
    return result && (result.answer ?? { ...body, id: '' })
  }

  async function updateEvent(id: string, body: EventBody): Promise<CalendarEvent | null> {
    const endpoint: Endpoint = ['PUT', apiPath`/calendar/${id}`]
    const result = await send<CalendarEvent>('update event', endpoint, body, (event) =>
      replaceEvent(id, event),
    )
    return result && (result.answer ?? { ...body, id })
  }

  /**
   * Saves an event that the user has dragged to another time. On some hubs this request stores only
   * the start and end. If the event was dragged from the hours to the all-day events, or back, a
   * second request then saves `allDay`.
   */
  async function moveEvent(
    id: string,
    startAt: string,
    endAt: string | null,
    allDay: boolean,
  ): Promise<boolean> {
    const endpoint: Endpoint = ['PATCH', apiPath`/calendar/${id}/move`]
    const oldEvent = events.value.find((event) => event.id === id)
    const result = await send<CalendarEvent>('move event', endpoint, { startAt, endAt }, (event) =>
      replaceEvent(id, { ...event, allDay }),
    )
    if (!result) {
      // The calendar view already shows the event at its new place. Rendering the unchanged list
      // moves it back.
      triggerRef(events)
      return false
    }
    // If the event repeats and the hub responds only "OK", the id of the moved occurrence isn't known.
    // The second request would then change all other occurrences.
    const movedEvent = oldEvent && !oldEvent.recurrence ? { ...oldEvent, startAt, endAt } : null
    const answer = result.answer ?? movedEvent
    if (!answer || (answer.allDay ?? allDay) === allDay) return true
    const saved = await updateEvent(answer.id, bodyOfEvent({ ...answer, allDay }))
    if (!saved) replaceEvent(answer.id, answer)
    return saved !== null
  }

  async function deleteEvent(id: string): Promise<boolean> {
    const request = () => apiDelete(apiPath`/calendar/${id}`)
    const result = await awaitChange('delete event', request, () => {
      const isRepeated = events.value.some((event) => event.id === id && event.recurrence)
      events.value = events.value.filter((event) => event.id !== id)
      if (isRepeated) void reloadEvents()
    })
    return result !== null
  }

  async function searchEvents(text: string): Promise<CalendarEvent[]> {
    try {
      return readEvents(await apiJson(apiPath`/calendar/search/${text}`))
    } catch (reason) {
      setError('search events', reason)
      return []
    }
  }

  const getCalendarById = (id: string) => calendars.value.find((calendar) => calendar.id === id)

  onSessionEnd(() => {
    latestRange.drop()
    latestCalendars.drop()
    range = loadedCalendarIds = null
    calendars.value = []
    events.value = []
    visibleCalendarIds.value.clear()
    loadErrors.clear()
    isRangeLoading.value = false
  })

  return {
    calendars,
    events,
    holidays,
    availableCountries,
    visibleCalendarIds,
    showHolidays,
    holidayCountry,
    loading,
    error,
    calendarViewEvents,
    ownCalendars,
    sharedCalendars,
    writableCalendars,
    defaultCalendar,
    isRangeLoading,
    loadErrors,
    ...holidayLoads,
    initialize,
    fetchCalendars,
    fetchEvents,
    reloadEvents,
    reread,
    toggleCalendarVisibility,
    createCalendar,
    updateCalendar,
    deleteCalendar,
    shareCalendar,
    createEvent,
    updateEvent,
    moveEvent,
    deleteEvent,
    searchEvents,
    getCalendarById,
    clearError,
  }
})
