// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useRemindersStore } from '@/automation/timekeeping/useRemindersStore'
import { useTimersStore } from '@/automation/timekeeping/useTimersStore'
import { useDashboardStore } from '@/dashboards/useDashboardStore'
import { useAudioZonesStore } from '@/media/zones/useAudioZonesStore'
import { useCalendarStore } from '@/organiser/calendar/useCalendarStore'
import { useMapStore } from '@/organiser/map/useMapStore'
import { useEnergyStore } from '@/services/energy/useEnergyStore'
import { useSecurityStore } from '@/services/security/useSecurityStore'
import { useIrrigationStore } from '@/services/water/useIrrigationStore'
import { hub, runHub, signIn } from '../../tests/storeHub'

/*
 * Some hubs respond to a change only with a confirmation, not with the record. The lists then have
 * to show the change all the same.
 */

runHub()
beforeEach(() => signIn())

const day = { startAt: '2026-03-02T09:00:00.000Z', endAt: '2026-03-02T10:00:00.000Z' }
/**
 * Creating and renaming send the same fixed fields, so the two requests differ only in the label.
 * The reminder and the energy source below work the same way.
 */
const alarm = { time: '07:10', daysOfWeek: [1], sound: 'gentle', snoozeDuration: 5 }
const reminder = { remindAt: '2031-03-02T09:00:00.000Z', sound: 'gentle' }
const source = {
  category: 'LOAD',
  sourceType: 'APPLIANCE',
  color: '#ef4444',
  icon: 'heat_pump',
  powerValueId: null,
  energyValueId: null,
  deviceId: null,
  capacityKwh: null,
  enabled: true,
} as const
const place = { latitude: 46, longitude: 14, radiusMeters: 100, isGlobal: true }

/** The calendar's and the map's stores don't throw: after a failure they return null. */
const expectSuccess = async (result: Promise<unknown>) => expect(await result).not.toBeNull()

/**
 * Adapts one store to the shared test below. `path` is the hub's address for the list, and
 * `create` and `rename` take only the text that the test later looks for.
 */
interface Kind {
  path: string
  load: () => Promise<unknown>
  create: (name: string) => Promise<unknown>
  rename: (id: string, name: string) => Promise<unknown>
  /**
   * A function, so that each check reads the store's present list, even if the store has replaced
   * the array.
   */
  records: () => { id: string }[]
}

/**
 * The values are functions, because a store may be requested only within a test, after `signIn`.
 * The list of test cases needs just the keys.
 */
const kinds: Record<string, () => Kind> = {
  alarms() {
    const store = useAlarmsStore()
    return {
      path: '/alarms',
      load: store.fetchAlarms,
      create: (label) => store.newAlarmCreator()({ label, ...alarm }),
      rename: (id, label) => store.updateAlarm(id, { label, ...alarm }),
      records: () => store.alarms,
    }
  },
  timers() {
    const store = useTimersStore()
    return {
      path: '/timers',
      load: store.fetchTimers,
      create: (label) => store.createTimer({ label, sound: 'gentle', duration: 60 }),
      // Only satisfies `Kind`: the shared test ends before the renaming step for timers.
      rename: () => Promise.resolve(),
      records: () => store.timers,
    }
  },
  reminders() {
    const store = useRemindersStore()
    return {
      path: '/reminders',
      load: store.fetchReminders,
      create: (title) => store.newReminderCreator()({ title, ...reminder }),
      rename: (id, title) => store.updateReminder(id, { title, ...reminder }),
      records: () => store.reminders,
    }
  },
  events() {
    const store = useCalendarStore()
    const body = { calendarId: 'family', allDay: false, ...day }
    return {
      path: '/calendar',
      // The loaded range has to include 2 March, the day of the created event, or the event
      // wouldn't belong in the list.
      async load() {
        await store.initialize()
        await store.fetchEvents(new Date('2026-03-01'), new Date('2026-03-08'))
      },
      // Without `expectSuccess`, a failed request would go unnoticed here and show up only later,
      // as a missing record.
      create: (title) => expectSuccess(store.createEvent({ title, ...body })),
      rename: (id, title) => expectSuccess(store.updateEvent(id, { title, ...body })),
      records: () => store.events,
    }
  },
  calendars() {
    const store = useCalendarStore()
    return {
      path: '/calendars',
      load: store.fetchCalendars,
      create: (name) => expectSuccess(store.createCalendar({ name, color: '#ef4444' })),
      rename: (id, name) => store.updateCalendar(id, { name, color: '#ef4444' }),
      records: () => store.calendars,
    }
  },
  'audio zones'() {
    const store = useAudioZonesStore()
    return {
      path: '/audio-zones',
      load: store.initialize,
      create: (name) => store.createZone(name),
      rename: (id, name) => store.updateZone(id, { name }),
      records: () => store.zones,
    }
  },
  'irrigation zones'() {
    const store = useIrrigationStore()
    const fields = { icon: 'grass', mode: 'OFF' }
    return {
      path: '/irrigation/zones',
      load: store.fetchZones,
      create: (zoneName) => store.createZone({ zoneName, ...fields }),
      rename: (id, zoneName) => store.updateZone(id, { zoneName, ...fields }),
      records: () => store.zones,
    }
  },
  'energy sources'() {
    const store = useEnergyStore()
    return {
      path: '/energy/sources',
      load: store.loadSources,
      create: (name) => store.createSource({ name, ...source }),
      rename: (id, name) => store.updateSource(id, { name, ...source }),
      records: () => store.sources,
    }
  },
  'presence zones'() {
    const store = useMapStore()
    return {
      path: '/presence/zones',
      load: store.loadAll,
      create: (name) => expectSuccess(store.createZone({ name, ...place })),
      rename: (id, name) => expectSuccess(store.updateZone(id, { name, radiusMeters: 100 })),
      records: () => store.zones,
    }
  },
  dashboards() {
    const store = useDashboardStore()
    return {
      path: '/dashboards',
      load: store.loadDashboards,
      create: (name) => store.createDashboard(name),
      rename: (id, name) => store.updateDashboard(id, { name }),
      records: () => store.dashboards,
    }
  },
}

// Ten kinds with three confirmations each give 30 cases. `%j` prints the confirmation as JSON, as
// in: alarms show a change to which the hub responds "OK".
test.each(
  Object.keys(kinds).flatMap((kind) =>
    ['OK', '', '{"success":true}'].map((confirmation) => [kind, confirmation] as const),
  ),
)('%s show a change to which the hub responds %j', async (kind, confirmation) => {
  const { path, load, create, rename, records } = kinds[kind]!()
  // Searches all fields, because the text is in `label`, `title`, `name` or `zoneName`, depending
  // on the kind. A field has to equal the text as a whole.
  const named = (name: string) => records().filter((record) => Object.values(record).includes(name))
  await load()
  // Counted after loading, so the records that the hub already has don't matter.
  const count = records().length
  // The confirmation is part of the text, so that the cases of one kind use different names, such
  // as "First (OK)".
  const [first, second] = [`First (${confirmation})`, `Second (${confirmation})`]

  hub.faults.confirm(`POST ${path}`, confirmation)
  await create(first)
  // The list may change only after `create` has resolved, hence the waiting. Two matches would
  // fail as well as none.
  await vi.waitFor(() => expect(named(first)).toHaveLength(1))
  // Also detects an extra entry that doesn't carry the new name.
  expect(records()).toHaveLength(count + 1)
  // A store that repeated the request because the response contains no record would create it
  // twice.
  expect(hub.journal.of(`POST ${path}`)).toHaveLength(1)
  if (kind === 'timers') return

  // The confirmation contains no id, so the id has to come from the record in the list. The path
  // of the next request depends on it.
  const { id } = named(first)[0]!
  hub.faults.confirm(`PUT ${path}/${id}`, confirmation)
  await rename(id, second)
  // The array must match in length, too: exactly one record has the new name, and it is the one
  // that was created.
  await vi.waitFor(() => expect(named(second)).toMatchObject([{ id }]))
  expect(records()).toHaveLength(count + 1)
})

test('a new widget is in the list if the hub responds only "OK"', async () => {
  const store = useDashboardStore()
  await store.loadDashboards()
  // The widget is added to the active dashboard, so this must be the one in the path below.
  await store.setActiveDashboard('garden')
  hub.faults.confirm('POST /dashboards/garden/widgets')
  const widget = await store.addWidget('time', {}, { x: 1, y: 1 }, { colSpan: 1, rowSpan: 1 })
  // There is no waiting here: the widget must be the last in the list as soon as `addWidget`
  // resolves.
  expect(store.widgets.at(-1)).toEqual(widget)
})

test('a security zone gets a new sensor if the hub responds only "OK"', async () => {
  const store = useSecurityStore()
  await store.fetchZones()
  // Reads the first zone, so the test relies on `house` being the first in the hub's list.
  const sensors = () => store.zones[0]!.sensors.length
  const count = sensors()
  hub.faults.confirm('POST /security/zones/house/sensors')
  await store.addSensor('house', 'weather-station')
  expect(sensors()).toBe(count + 1)
})

test('an event becomes an all-day event by dragging if the hub responds only "OK"', async () => {
  const store = useCalendarStore()
  await store.initialize()
  await store.fetchEvents(new Date('2026-03-01'), new Date('2026-03-08'))
  // The hub's response to this request isn't replaced. Only the requests for the move get a bare
  // confirmation.
  const event = await store.createEvent({
    calendarId: 'family',
    allDay: false,
    title: 'Fair',
    ...day,
  })
  const { id } = event!
  // Covers both the move and the full update of the event, whichever of them the store sends.
  hub.faults.confirm(`PATCH /calendar/${id}/move`)
  hub.faults.confirm(`PUT /calendar/${id}`)
  expect(await store.moveEvent(id, '2026-03-04T00:00:00.000Z', null, true)).toBe(true)
  // Only the date is compared, so the test doesn't prescribe a time of day for an all-day event.
  const moved = { id, startAt: expect.stringContaining('2026-03-04'), allDay: true }
  // Filtering by title also finds a copy left on 2 March, which would make two entries and fail.
  await vi.waitFor(() =>
    expect(store.events.filter(({ title }) => title === 'Fair')).toMatchObject([moved]),
  )
})

test('dragging one occurrence to the all-day events leaves the others if the hub responds only "OK"', async () => {
  const store = useCalendarStore()
  await store.initialize()
  // Up to 22 March, the weekly event occurs three times: on 2, 9 and 16 March. The next one, on 23
  // March, is outside the range.
  await store.fetchEvents(new Date('2026-03-01'), new Date('2026-03-22'))
  const recurrence = 'FREQ=WEEKLY'
  const body = { calendarId: 'family', allDay: false, title: 'Rowing', recurrence, ...day }
  await store.createEvent(body)
  const events = () => store.events.filter(({ title }) => title === 'Rowing')
  await vi.waitFor(() => expect(events()).toHaveLength(3))
  // Takes an occurrence from the middle, so that there is one on either side which must stay as it
  // is.
  const { id } = events()[1]!
  // The id of an occurrence contains an `@`, which is written as `%40` in the path of the request.
  // The prepared path has to match that spelling.
  hub.faults.confirm(`PATCH /calendar/${id.replace('@', '%40')}/move`)
  expect(await store.moveEvent(id, '2026-03-10T00:00:00.000Z', null, true)).toBe(true)
  // Reads the events again, so that the check doesn't rest only on what the move left in the
  // store.
  await store.reread()
  // The two other occurrences still start at 09:00. If the whole series had moved there would be
  // none, and if nothing had moved there would be three.
  expect(events().filter(({ startAt }) => startAt.includes('T09'))).toHaveLength(2)
})
