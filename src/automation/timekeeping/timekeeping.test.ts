// @vitest-environment node
import { createPinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { playAlarmSoundOnce, startAlarmSoundLoop } from './alarmPlayer'
import type { Reminder } from './types'
import { useAlarmsStore } from './useAlarmsStore'
import { useRemindersStore } from './useRemindersStore'
import { useTimersStore } from './useTimersStore'

// Node has no Web Audio, so the player is replaced. Vitest hoists this call above the imports, so
// the stores get the mocks too, and the tests can check which sound was requested.
vi.mock('./alarmPlayer', () => ({
  playAlarmSoundOnce: vi.fn(async () => {}),
  startAlarmSoundLoop: vi.fn(async () => {}),
  stopAlarmSound: vi.fn(),
}))

/**
 * Created once in `beforeAll` and shared by the tests below, so a test that depends on a list's
 * content fetches the list first.
 */
let alarms: ReturnType<typeof useAlarmsStore>
let timers: ReturnType<typeof useTimersStore>
let reminders: ReturnType<typeof useRemindersStore>

runHub()
beforeAll(() => {
  alarms = useAlarmsStore()
  timers = useTimersStore()
  reminders = useRemindersStore()
})
// Clearing the recorded calls lets a test count its own. Returning the result of `signIn` makes
// Vitest wait for it before the test begins.
beforeEach(() => {
  vi.mocked(startAlarmSoundLoop).mockClear()
  return signIn()
})
// Runs after a failed test too, so that neither a ringing alarm nor a faked clock is carried into
// the next one.
afterEach(() => {
  alarms.dismissAlarm()
  vi.useRealTimers()
})

/**
 * Emits an event from the hub's side. It doesn't wait for the client, so a test has to wait for
 * the effect before it checks anything.
 */
const sendEvent = (event: string, payload: object) => hub.hub.emit(event, payload)
/**
 * Waits until the client has received an event. `vi.waitFor` would advance the faked timers while
 * it waits.
 */
async function waitForEvent(hasArrived: () => boolean) {
  // The tests fake neither `performance` nor `setImmediate`, so this limit runs in real time. When
  // the 20 seconds are over the loop just ends, and the assertion that follows reports the
  // failure.
  const end = performance.now() + 20_000
  while (!hasArrived() && performance.now() < end)
    await new Promise((resolve) => setImmediate(resolve))
}
/**
 * Carries everything that ringing needs, so it can be used before the list of alarms is loaded.
 */
const ringEvent = { alarmId: 'school-days', label: 'Up', sound: 'bell', snoozeDuration: 10 }

test('an alarm rings even if it isn’t in the list, and is snoozed with a single request', async () => {
  sendEvent('alarm:ring', ringEvent)
  await vi.waitFor(() => expect(alarms.ringingAlarm).toEqual(ringEvent))
  expect(startAlarmSoundLoop).toHaveBeenLastCalledWith('bell')
  const snoozed = alarms.snoozeAlarm(ringEvent.alarmId)
  // Checked before `snoozed` is awaited: the alarm must stop at once and not when the response
  // arrives.
  expect(alarms.ringingAlarm).toBeNull()
  await snoozed
  expect(hub.journal.of('PATCH /alarms/school-days/snooze')).toHaveLength(1)
  await expect(alarms.snoozeAlarm('gone')).rejects.toThrow('Alarm not found')
})

test('after signing out an alarm goes on ringing, but the list of alarms is empty', async () => {
  await alarms.fetchAlarms()
  expect(alarms.alarms).toHaveLength(3)
  sendEvent('alarm:ring', ringEvent)
  await vi.waitFor(() => expect(alarms.ringingAlarm).toEqual(ringEvent))
  // Nothing is awaited after this call, so the list has to be emptied synchronously while the
  // ringing alarm is kept.
  useAuthStore().logout()
  expect(alarms.ringingAlarm).toEqual(ringEvent)
  expect(alarms.alarms).toEqual([])
})

test('after a reload an alarm goes on ringing, unless it was dismissed or began an hour ago', () => {
  // Stands in for a browser storage. The map stays in the test's hands, so its entries can be
  // copied and put back.
  const storage = (held: Map<string, string>) => ({
    getItem: (key: string) => held.get(key) ?? null,
    setItem: (key: string, value: string) => held.set(key, value),
    removeItem: (key: string) => held.delete(key),
  })
  // This map is rolled back further down, while the local storage keeps its content for the whole
  // test.
  const tab = new Map<string, string>()
  vi.stubGlobal('sessionStorage', storage(tab))
  vi.stubGlobal('localStorage', storage(new Map()))
  const pinia = getActivePinia()
  // Imitates a page reload: a store in a new Pinia runs its setup again and reads the storage.
  // Passing a Pinia also makes it the active one, so the shared one has to be set again. Disposing
  // stops the effects of the extra store, but its state can still be read.
  const reloaded = () => {
    const store = useAlarmsStore(createPinia())
    store.$dispose()
    setActivePinia(pinia)
    return store
  }
  alarms.ring(ringEvent)
  expect(reloaded().ringingAlarm).toEqual(ringEvent)
  // One call comes from `ring` and one from the reloaded store, which starts the sound again.
  expect(startAlarmSoundLoop).toHaveBeenCalledTimes(2)

  // Moves the clock on by one hour (3,600,000 ms). Real timers keep running, because just `Date`
  // is faked.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 })
  expect(reloaded().ringingAlarm).toBeNull()
  vi.useRealTimers()
  // Dismissing in one store must also hold for the next one that is set up from the same storage.
  reloaded().dismissAlarm()
  expect(reloaded().ringingAlarm).toBeNull()

  // A phone can unload a tab while the alarm rings, and later restore the tab's old session
  // storage. If the alarm was dismissed meanwhile, it must not ring again.
  alarms.ring(ringEvent)
  // Copies the entries while the alarm rings, so the dismissal below doesn't change this snapshot.
  const closed = [...tab]
  alarms.dismissAlarm()
  closed.forEach(([key, value]) => tab.set(key, value))
  expect(reloaded().ringingAlarm).toBeNull()
  // From here on there is no storage, neither for `dismissAlarm` in `afterEach` nor for the later
  // tests.
  vi.stubGlobal('sessionStorage', undefined)
  vi.stubGlobal('localStorage', undefined)
})

test('after ringing, a single alarm is shown as off, and a repeated reminder with its next time', async () => {
  await Promise.all([alarms.fetchAlarms(), reminders.fetchReminders()])
  const { id, enabled } = alarms.alarms[0]!
  // Goes past the store, as when the hub itself switches off an alarm that has rung. The list
  // keeps showing the old state until the event arrives.
  await apiSend('PATCH', `/alarms/${id}/toggle`)
  sendEvent('alarm:ring', { ...ringEvent, alarmId: id })
  await vi.waitFor(() => expect(alarms.alarms[0]!.enabled).toBe(!enabled))

  // Looks the reminder up each time, because an update can put a new object into the list.
  const recycling = () => reminders.reminders.find((reminder) => reminder.id === 'recycling')!
  // Seven days of 86,400,000 ms each, so a reminder for 2 March moves to 9 March.
  const remindAt = new Date(Date.parse(recycling().remindAt) + 7 * 86_400_000).toISOString()
  await apiSend('PUT', '/reminders/recycling', { ...recycling(), remindAt })
  // The event carries no `remindAt`, and the store didn't send the change above, so the new time
  // has to be read from the hub.
  sendEvent('reminder:due', { reminderId: 'recycling', title: 'Put it out', sound: 'bell' })
  await vi.waitFor(() => expect(recycling()).toMatchObject({ remindAt, completed: false }))
})

test('a list that couldn’t be loaded is requested again after a reconnect', async () => {
  hub.faults.fail('GET /alarms', 503)
  await alarms.fetchAlarms()
  expect([alarms.alarms.length, alarms.error]).toEqual([0, 'Failure'])
  // The fault applied to one request, so the one after the reconnect succeeds. Reconnecting may
  // take longer than the default limit of `vi.waitFor`, which is one second, hence the 10,000 ms.
  hub.dropSockets()
  await vi.waitFor(() => expect(alarms.alarms).toHaveLength(3), 10_000)
  expect(alarms.error).toBeNull()
})

test('alarms can be created, changed, switched and deleted, and a refused change is not shown', async () => {
  await alarms.fetchAlarms()
  const fields = {
    label: 'Run',
    time: '06:00',
    daysOfWeek: [5, 1],
    sound: 'bell',
    snoozeDuration: 5,
  }
  const { id } = await alarms.createAlarm(fields)
  // The days were sent as `[5, 1]`, so this also checks that they end up in order.
  expect(alarms.alarms.at(-1)).toMatchObject({ id, daysOfWeek: [1, 5], enabled: true })
  await alarms.updateAlarm(id, { ...fields, time: '06:30' })
  // Two quick presses count as one.
  await Promise.all([alarms.toggleAlarm(id), alarms.toggleAlarm(id)])
  // Two separate switches would go from true to false and back to true. False shows that the
  // second press was joined to the first.
  expect(alarms.alarms.at(-1)).toMatchObject({ id, time: '06:30', enabled: false })

  await expect(alarms.updateAlarm(id, { ...fields, time: '25:00' })).rejects.toThrow('time')
  // The deletion is refused, so the new alarm must stay beside the three others until the second
  // attempt succeeds.
  hub.faults.fail(`DELETE /alarms/${id}`, 500)
  await expect(alarms.deleteAlarm(id)).rejects.toThrow('Failure')
  expect(alarms.alarms).toHaveLength(4)
  await alarms.deleteAlarm(id)
  expect(alarms.alarms).toHaveLength(3)
})

test('trying again after a lost response doesn’t create a second alarm, and doesn’t return an older identical one', async () => {
  await alarms.fetchAlarms()
  // Without `id` and `enabled`, the rest has the shape of a form and is identical to an alarm that
  // already exists.
  const { id: _id, enabled: _enabled, ...old } = alarms.alarms[0]!
  const same = () => alarms.alarms.filter(({ label }) => label === old.label)
  // With `fail` the hub creates nothing. The second attempt must therefore create an alarm and not
  // mistake the older identical one for its result, which makes two.
  hub.faults.fail('POST /alarms', 503)
  await expect(alarms.createAlarm(old)).rejects.toThrow()
  const made = await alarms.createAlarm(old)
  expect(same()).toHaveLength(2)

  const early = { ...old, label: 'Early' }
  // With `lose` the hub creates the alarm and only the response is missing. The second attempt
  // must find that alarm. The list is then fetched again, to check that the hub holds just one.
  hub.faults.lose('POST /alarms')
  await expect(alarms.createAlarm(early)).rejects.toThrow()
  const { id } = await alarms.createAlarm(early)
  await alarms.fetchAlarms()
  expect(alarms.alarms.filter(({ label }) => label === 'Early')).toMatchObject([{ id }])

  // The response to the first request gets lost, but the hub has created the alarm, which then
  // rings and switches itself off. So the second request isn't a retry, and must create a new
  // alarm.
  hub.faults.lose('POST /alarms')
  const once = { ...old, label: 'Once', daysOfWeek: [] }
  await expect(alarms.createAlarm(once)).rejects.toThrow()
  await alarms.fetchAlarms()
  // The lost response would have told the id, so it is taken from the end of the fetched list.
  const rung = alarms.alarms.at(-1)!.id
  // Stands for the alarm switching itself off. Its `enabled: false` no longer matches a newly
  // created alarm, so the next call doesn't take it for its own.
  await alarms.toggleAlarm(rung)
  const next = await alarms.createAlarm(once)
  expect(next).toMatchObject({ label: 'Once', enabled: true })
  for (const alarm of [made.id, id, rung, next.id]) await alarms.deleteAlarm(alarm)
})

test('a second dialog can create an identical alarm, also after a lost response', async () => {
  await alarms.fetchAlarms()
  const { id: _id, enabled: _enabled, ...old } = alarms.alarms[0]!
  const ferry = { ...old, label: 'Ferry' }
  const held = () => alarms.alarms.filter(({ label }) => label === 'Ferry')
  // One creator belongs to one opened dialog. Calling it twice is a retry, while the new creator
  // further down stands for a second dialog, whose identical form is a wish for another alarm.
  const add = alarms.newAlarmCreator()
  hub.faults.lose('POST /alarms')
  await expect(add(ferry)).rejects.toThrow()
  await add(ferry)
  await alarms.fetchAlarms()
  expect(held()).toHaveLength(1)
  await alarms.newAlarmCreator()(ferry)
  await alarms.fetchAlarms()
  expect(held()).toHaveLength(2)
  // `held()` is evaluated once and returns a new array, so deleting doesn't disturb the loop.
  for (const { id } of held()) await alarms.deleteAlarm(id)
})

test('a switch always ends in the state that the user chose, even if another user has switched it before', async () => {
  await alarms.fetchAlarms()
  const { id, enabled } = alarms.alarms[0]!
  const toggles = () => hub.journal.of(`PATCH /alarms/${id}/toggle`).length
  // Another user switches the alarm first.
  await apiSend('PATCH', `/alarms/${id}/toggle`)
  // The list still shows the old state, so the user wants `!enabled`, which the hub already has.
  // The count stays at 1, the other user's request, because a second toggle would undo the choice.
  await alarms.toggleAlarm(id)
  expect([alarms.alarms[0]!.enabled, toggles()]).toEqual([!enabled, 1])
  await alarms.toggleAlarm(id)
  expect([alarms.alarms[0]!.enabled, toggles()]).toEqual([enabled, 2])
})

test('a list that was requested before a change doesn’t undo the change', async () => {
  await alarms.fetchAlarms()
  const before = alarms.alarms[0]!
  // Prepares the list as it is now for the next request, and `hold` keeps that response back until
  // `answer` is called. The update thus finishes between the request and its outdated response.
  hub.faults.fail('GET /alarms', 200, alarms.alarms)
  const answer = hub.faults.hold('GET /alarms')
  const reading = alarms.fetchAlarms()
  await alarms.updateAlarm(before.id, { ...before, label: 'Later' })
  answer()
  await reading
  expect(alarms.alarms[0]!.label).toBe('Later')
})

test.each([
  ['an error response', () => hub.faults.fail('GET /alarms', 500), 'Failure'],
  [
    'an HTML page as response',
    () => hub.faults.fail('GET /alarms', 200, '<!doctype html>'),
    'HTML',
  ],
  [
    'a response that isn’t a list',
    () => hub.faults.fail('GET /alarms', 200, {}),
    'Unexpected response',
  ],
])('%s leaves the list as it was', async (_, break_, message) => {
  // Fills the list first, so that the three alarms at the end show that the failed request didn't
  // empty it.
  await alarms.fetchAlarms()
  break_()
  await alarms.fetchAlarms()
  expect(alarms.error).toContain(message)
  expect(alarms.loading).toBe(false)
  expect(alarms.alarms).toHaveLength(3)
})

test('a running timer counts down locally, but only completes when the hub reports it', async () => {
  const { id } = await timers.createTimer({ label: 'Eggs', sound: 'marimba', duration: 600 })
  const eggs = () => timers.timers.find((timer) => timer.id === id)!
  expect(timers.timers[0]?.id).toBe(id)
  // `setTimeout` stays real, so requests and their time limits work as usual while the countdown
  // is controlled by the test.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  await timers.startTimer(id)
  const startedAt = Date.parse(eggs().startedAt!)
  // After the step below, between 90.4 and 90.9 seconds have passed. The unfinished second still
  // counts as remaining: 600 − 90 = 510.
  vi.setSystemTime(startedAt + 90_400)
  vi.advanceTimersByTime(500)
  expect(eggs().remainingSeconds).toBe(510)
  // More than the 600 seconds have passed. The display stops at 0 and doesn't go negative, and the
  // status waits for the hub's event.
  vi.setSystemTime(startedAt + 700_000)
  vi.advanceTimersByTime(500)
  expect(eggs()).toMatchObject({ remainingSeconds: 0, status: 'running' })

  sendEvent('timer:complete', { timerId: id, sound: 'marimba' })
  await vi.waitFor(() => expect(eggs().status).toBe('completed'))
  expect(playAlarmSoundOnce).toHaveBeenLastCalledWith('marimba')
  await timers.deleteTimer(id)
})

test('a timer that was reset while the connection was down shows its full time, even if the response is slow', async () => {
  const { id } = await timers.createTimer({ label: 'Pasta', sound: 'marimba', duration: 600 })
  const pasta = () => timers.timers.find((timer) => timer.id === id)!
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  await timers.startTimer(id)
  // Finish loading the list before the event is sent. An event that arrives while the list is
  // loading is applied again to the response.
  await timers.fetchTimers()
  // 599 differs from the full 600 seconds, so the test can tell that the event has arrived.
  sendEvent('timer:update', { timerId: id, status: 'running', remainingSeconds: 599 })
  await waitForEvent(() => pasta().remainingSeconds === 599)
  const answer = hub.faults.hold('GET /timers')
  const reset = { status: 'idle', remainingSeconds: 600, startedAt: null }
  // The hub's response already says that the timer is reset, but it is held back while the local
  // countdown goes on. When it arrives, it must replace the counted time.
  hub.faults.fail('GET /timers', 200, [{ ...pasta(), ...reset }])
  const reading = timers.fetchTimers()
  vi.advanceTimersByTime(90_000)
  expect(pasta().remainingSeconds).toBe(510)
  answer()
  await reading
  expect(pasta()).toMatchObject({ status: 'idle', remainingSeconds: 600 })
  await timers.deleteTimer(id)
})

test('a timer that is paused and resumed on another device goes on from the right time', async () => {
  const { id } = await timers.createTimer({ label: 'Rice', sound: 'marimba', duration: 600 })
  const rice = () => timers.timers.find((timer) => timer.id === id)!
  // Waits for the status to change, so each report has to differ from the status before it.
  const report = async (status: string, remainingSeconds: number) => {
    sendEvent('timer:update', { timerId: id, status, remainingSeconds })
    await waitForEvent(() => rice().status === status)
  }
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  await report('running', 600)
  vi.advanceTimersByTime(100_000)
  expect(rice().remainingSeconds).toBe(500)
  await report('paused', 500)
  // The minute spent paused must not count. After resuming, 500 − 10 = 490 seconds remain, whereas
  // counting on from the first start would give 600 − 170 = 430.
  vi.advanceTimersByTime(60_000)
  await report('running', 500)
  vi.advanceTimersByTime(10_000)
  expect(rice().remainingSeconds).toBe(490)
  await timers.deleteTimer(id)
})

test('a timer can be paused and reset', async () => {
  await timers.fetchTimers()
  const { id } = timers.timers.find(({ status }) => status === 'running')!
  await timers.pauseTimer(id)
  const paused = timers.timers.find((timer) => timer.id === id)!
  expect(paused).toMatchObject({ status: 'paused', startedAt: null })
  // The timer is paused already, so the second attempt must be rejected.
  await expect(timers.pauseTimer(id)).rejects.toThrow('not running')
  await timers.resetTimer(id)
  // A reset restores the timer's whole duration of 4800 seconds, not the time that was left when
  // it was paused.
  expect(timers.timers.find((timer) => timer.id === id)!.remainingSeconds).toBe(80 * 60)
})

test('completed reminders are requested separately and added to the others', async () => {
  await reminders.fetchReminders({ upcoming: true })
  const upcoming = reminders.reminders.length
  expect(reminders.reminders.every(({ completed }) => !completed)).toBe(true)
  await reminders.fetchReminders({ completed: true, upcoming: false })
  expect(reminders.reminders).toHaveLength(upcoming + 1)
  // `upcoming: false` doesn't appear in the second path: a filter that is false is left out of the
  // query.
  expect(hub.journal.of('GET /reminders').map(({ path }) => path)).toEqual([
    '/api/reminders?upcoming=true',
    '/api/reminders?completed=true',
  ])

  const soon = new Date(Date.now() + 60_000).toISOString()
  const { id } = await reminders.createReminder({ title: 'Call', remindAt: soon, sound: 'bell' })
  // Taken right after creating, to check that the new reminder was inserted by its time. ISO times
  // in UTC sort as text in the order of time.
  const places = reminders.reminders.map(({ remindAt }) => remindAt)
  // The hub clears the fields that an update leaves out.
  const fields = { title: 'Call', remindAt: soon, sound: 'bell' }
  await reminders.updateReminder(id, { ...fields, description: 'Mum', recurrence: 'FREQ=DAILY' })
  const emptied = await reminders.updateReminder(id, fields)
  expect([emptied.description, emptied.recurrence]).toEqual([undefined, undefined])
  expect(places).toEqual([...places].sort())
  await reminders.completeReminder(id)
  expect(reminders.reminders.find((item) => item.id === id)?.completed).toBe(true)
  const later = new Date(Date.parse(soon) + 60_000).toISOString()
  // Moving a completed reminder to a later time makes it open again.
  await reminders.updateReminder(id, { ...fields, remindAt: later })
  expect(reminders.reminders.find((item) => item.id === id)?.completed).toBe(false)
})

test('a repeated reminder that was completed early comes back for its next time', async () => {
  const soon = new Date(Date.now() + 2000)
  const fields = { title: 'Pills', remindAt: soon.toISOString(), sound: 'bell' }
  const { id } = await reminders.createReminder({ ...fields, recurrence: 'FREQ=DAILY' })
  await reminders.completeReminder(id)
  const pills = () => reminders.reminders.find((item) => item.id === id)!
  expect(pills().completed).toBe(true)
  await vi.waitFor(
    async () => {
      // Each attempt requests the list anew. As long as the reminder is still completed, the
      // assertion throws and `vi.waitFor` tries again.
      await reminders.fetchReminders()
      expect(pills().completed).toBe(false)
    },
    { timeout: 10_000, interval: 200 },
  )
  expect(Date.parse(pills().remindAt)).toBeGreaterThan(+soon)
  // The reminder was completed before its time, so it must not be announced as due.
  expect(reminders.recentlyDue).toBeNull()
})

test('a snooze without a response fails after five seconds', async () => {
  await alarms.fetchAlarms()
  const { id } = alarms.alarms[0]!
  hub.faults.delay(`PATCH /alarms/${id}/snooze`, 60_000)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The expectation is attached before the timers advance, so the rejection has a handler when it
  // occurs. The hub's delay of 60 seconds is far longer than the client waits.
  const outcome = expect(alarms.snoozeAlarm(id)).rejects.toThrow("isn't responding")
  await vi.advanceTimersByTimeAsync(5000)
  await outcome
  // The demonstration hub delays its response by the same faked timers. Advance them until it has
  // handled the request.
  while (hub.journal.of(`PATCH /alarms/${id}/snooze`).length === 0) {
    // `setImmediate` isn't faked and lets real network traffic proceed between the steps.
    await new Promise((resolve) => setImmediate(resolve))
    vi.advanceTimersByTime(60_000)
  }
})

test('a due reminder is shown for ten seconds, also if another one was due shortly before', async () => {
  await reminders.fetchReminders()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const due = async (reminderId: string) => {
    sendEvent('reminder:due', { reminderId, title: reminderId, sound: 'bell' })
    while (reminders.recentlyDue?.reminderId !== reminderId) {
      await new Promise((resolve) => setImmediate(resolve))
      // Events that arrive shortly after each other are dispatched with a small delay, which uses
      // the faked timers.
      vi.advanceTimersByTime(1)
    }
  }
  await due('bread')
  const bread = (item: Reminder) => item.id === 'bread'
  expect(reminders.reminders.find(bread)?.completed).toBe(true)
  // The second reminder comes 4 seconds after the first. Nine seconds later the first one's ten
  // seconds are long over, so its timer must not have cleared the second. One more second
  // completes the second one's own ten.
  vi.advanceTimersByTime(4000)
  await due('recycling')
  vi.advanceTimersByTime(9000)
  expect(reminders.recentlyDue?.reminderId).toBe('recycling')
  vi.advanceTimersByTime(1000)
  expect(reminders.recentlyDue).toBeNull()
})
