/*
 * Serves alarms, timers and reminders, and emits an event when one is due. Each kind has its own
 * list in memory and its own way of watching the clock. Alarms compare the time of day with each
 * new minute, a timer sets a timeout for each run, and reminders look for times that passed since
 * the last check. The check for alarms only runs if activity is simulated, but snoozed alarms,
 * timers and reminders don't depend on that.
 */
import { randomUUID } from 'node:crypto'
import type { Alarm, Reminder, Timer } from '@/automation/timekeeping/types'
import { alarmsOfHome, remindersOfHome } from './home/alarmsAndReminders'
import type { Hub } from './hub'
import { allow, bodyOf, find, HubError, textOf } from './http'

type Body = Record<string, unknown>

const MINUTE = 60_000
/**
 * In seconds. As milliseconds this is 604,800,000, which is below the longest delay of a Node.js
 * timer, 2,147,483,647.
 */
const LONGEST_TIMER = 7 * 24 * 3600

/**
 * Alarms, timers and reminders of the household. Guests may only snooze an alarm, and start or stop
 * an existing timer.
 */
export function timekeeping(hub: Hub) {
  alarms(hub)
  timers(hub)
  reminders(hub)
}

function alarms({ api, emit, every, after, simulateActivity }: Hub) {
  const list = alarmsOfHome()

  const ring = ({ id, label, sound, snoozeDuration }: Alarm) =>
    emit('alarm:ring', { alarmId: id, label, sound, snoozeDuration })

  api.get('/alarms', (call) => call.json(list))
  api.post('/alarms', async (call) => {
    allow(call, 'resident')
    const alarm = { id: randomUUID(), ...alarmFields(await bodyOf(call)), enabled: true }
    list.push(alarm)
    return call.json(alarm, 201)
  })
  api.put('/alarms/:id', async (call) => {
    allow(call, 'resident')
    const alarm = find(list, call.req.param('id'), 'Alarm')
    // Changes the stored object, and only after all fields have been checked. `id` and `enabled`
    // aren't among the fields, so an alarm that is off stays off when it is edited.
    return call.json(Object.assign(alarm, alarmFields(await bodyOf(call))))
  })
  api.patch('/alarms/:id/toggle', (call) => {
    allow(call, 'resident')
    const alarm = find(list, call.req.param('id'), 'Alarm')
    alarm.enabled = !alarm.enabled
    return call.json(alarm)
  })
  api.patch('/alarms/:id/snooze', (call) => {
    const alarm = find(list, call.req.param('id'), 'Alarm')
    // Deleting an alarm doesn't cancel this timeout, so the list is checked when it fires.
    // `enabled` isn't checked, because an alarm for a single day has been switched off by the time
    // it can be snoozed.
    after(alarm.snoozeDuration * MINUTE, () => {
      if (list.includes(alarm)) ring(alarm)
    })
    return call.json({ success: true })
  })
  api.delete('/alarms/:id', (call) => {
    allow(call, 'resident')
    list.splice(list.indexOf(find(list, call.req.param('id'), 'Alarm')), 1)
    return call.json({ success: true })
  })

  // Starts with the current minute, so an alarm for the minute in which the hub starts doesn't
  // ring.
  let lastMinute = timeOfDay(new Date())
  function checkAlarms() {
    const now = new Date()
    const minute = timeOfDay(now)
    // The check runs each second, but only the first one in a new minute goes on. Of the checks at
    // 07:29:59, 07:30:00 and 07:30:01, only the second rings an alarm set for 07:30.
    if (minute === lastMinute) return
    lastMinute = minute
    for (const alarm of list) {
      const { enabled, time, daysOfWeek } = alarm
      // An alarm without days rings on whichever day its time comes next. Otherwise the days are
      // numbered as in `getDay`, with 0 for Sunday.
      const isToday = daysOfWeek.length === 0 || daysOfWeek.includes(now.getDay())
      if (!enabled || time !== minute || !isToday) continue
      // Without this, an alarm meant to ring once would ring again the next day.
      if (daysOfWeek.length === 0) alarm.enabled = false
      ring(alarm)
    }
  }
  if (simulateActivity) every(1000, checkAlarms)
}

function alarmFields(body: Body): Omit<Alarm, 'id' | 'enabled'> {
  const { time, daysOfWeek, snoozeDuration } = body
  // The time is later compared as text with the result of `timeOfDay`, so it needs the same form.
  // "7:30" would never equal "07:30".
  if (typeof time !== 'string' || !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) {
    throw new HubError(400, 'time must be like 07:30')
  }
  const isDay = (day: unknown) => Number.isInteger(day) && Number(day) >= 0 && Number(day) <= 6
  if (!Array.isArray(daysOfWeek) || !daysOfWeek.every(isDay)) {
    throw new HubError(400, 'daysOfWeek must be numbers from 0 to 6')
  }
  // The days are stored once each and in order: [5, 1, 5] becomes [1, 5]. `sort` compares them as
  // text, which is correct for single digits.
  return {
    label: textOf(body, 'label'),
    time,
    daysOfWeek: [...new Set(daysOfWeek as number[])].sort(),
    sound: textOf(body, 'sound'),
    snoozeDuration: integerIn(snoozeDuration, 'snoozeDuration', 1, 60),
  }
}

function timers({ api, emit, after }: Hub) {
  const list: Timer[] = []
  /**
   * The current run of each timer, by timer id. Pausing or restarting a timer doesn't cancel the
   * timeout of its earlier run. So when a timeout fires, it first checks that its own run is still
   * stored here. Without this check, a paused timer would ring.
   */
  const runs = new Map<string, object>()

  // Only for a running timer, since others have no `startedAt`. Elapsed time is rounded down to
  // whole seconds: 90.7 seconds into a timer of 240, 150 remain. The result can't fall below 0 if
  // the timeout fires a little late.
  const remaining = ({ duration, startedAt }: Timer) =>
    Math.max(0, duration - Math.floor((Date.now() - Date.parse(startedAt ?? '')) / 1000))

  const report = ({ id, status, remainingSeconds }: Timer) =>
    emit('timer:update', { timerId: id, status, remainingSeconds })

  function start(timer: Timer) {
    // A completed timer has 0 seconds left, so it begins again with its full duration. Idle and
    // paused timers go on from what they have left.
    if (timer.status === 'completed') timer.remainingSeconds = timer.duration
    // An empty object is enough, because runs are compared by identity and each new object differs
    // from all others.
    const run = {}
    runs.set(timer.id, run)
    const elapsedSeconds = timer.duration - timer.remainingSeconds
    // Sets the start back by the time that has already run. A timer of 240 seconds that was paused
    // with 150 left gets a start 90 seconds ago, so `remaining` gives 150 at once.
    timer.startedAt = new Date(Date.now() - elapsedSeconds * 1000).toISOString()
    timer.status = 'running'
    after(timer.remainingSeconds * 1000, () => {
      if (runs.get(timer.id) !== run) return
      Object.assign(timer, { status: 'completed', remainingSeconds: 0, startedAt: null })
      emit('timer:complete', { timerId: timer.id, sound: timer.sound })
    })
  }
  // Forgets the run, so its pending timeout does nothing, and then sets the new state.
  function stopTimer(timer: Timer, changes: Partial<Timer>) {
    runs.delete(timer.id)
    Object.assign(timer, { startedAt: null, ...changes })
  }
  const addTimer = (label: string, sound: string, duration: number): Timer => {
    const timer: Timer = {
      id: randomUUID(),
      label,
      sound,
      duration,
      remainingSeconds: duration,
      status: 'idle',
      startedAt: null,
    }
    list.unshift(timer)
    return timer
  }

  addTimer('Tea', 'gentle-chime', 4 * 60)
  addTimer('Homework', 'marimba', 45 * 60)
  start(addTimer('Sourdough', 'bell', 80 * 60))

  // The stored `remainingSeconds` isn't updated while a timer runs. The current number is
  // therefore put into a copy, and the stored timer stays as it is.
  api.get('/timers', (call) =>
    call.json(
      list.map((timer) =>
        timer.status === 'running' ? { ...timer, remainingSeconds: remaining(timer) } : timer,
      ),
    ),
  )
  api.post('/timers', async (call) => {
    allow(call, 'resident')
    const body = await bodyOf(call)
    const duration = integerIn(body.duration, 'duration', 1, LONGEST_TIMER)
    return call.json(addTimer(textOf(body, 'label'), textOf(body, 'sound'), duration), 201)
  })
  // The keys are also the last part of the URLs, as the loop below adds one route for each. Inside
  // the method `start`, `start(timer)` calls the function above, because a method's name isn't a
  // variable in its own body.
  const changes: Record<string, (timer: Timer) => void> = {
    start(timer) {
      if (timer.status === 'running') throw new HubError(409, 'The timer is running already')
      start(timer)
    },
    pause(timer) {
      // `remaining` needs a start time, which only a running timer has.
      if (timer.status !== 'running') throw new HubError(409, 'The timer is not running')
      // The argument is evaluated before `stopTimer` clears `startedAt`, so the remaining time is
      // still right.
      stopTimer(timer, { status: 'paused', remainingSeconds: remaining(timer) })
    },
    // Works in any state. A running timer is stopped by it as well.
    reset: (timer) => stopTimer(timer, { status: 'idle', remainingSeconds: timer.duration }),
  }
  for (const [name, change] of Object.entries(changes)) {
    api.patch(`/timers/:id/${name}`, (call) => {
      const timer = find(list, call.req.param('id') ?? '', 'Timer')
      change(timer)
      report(timer)
      return call.json(timer)
    })
  }
  api.delete('/timers/:id', (call) => {
    allow(call, 'resident')
    const timer = find(list, call.req.param('id'), 'Timer')
    // The timeout of a deleted timer still fires, but finds no run and emits nothing.
    runs.delete(timer.id)
    list.splice(list.indexOf(timer), 1)
    return call.json({ success: true })
  })
}

function reminders({ api, emit, every }: Hub) {
  const list = remindersOfHome()
  let lastCheck = Date.now()

  every(1000, () => {
    // Each check covers the time after the last check up to and including now. As long as the
    // clock runs forward, a reminder is thus found exactly once, even if a check is late. Times
    // before the start of the hub are never reached.
    const [since, now] = [lastCheck, Date.now()]
    lastCheck = now
    for (const reminder of list) {
      const at = Date.parse(reminder.remindAt)
      if (at <= since || at > now) continue
      const { id, title, description, sound, recurrence, completed } = reminder
      // A reminder that was completed early stays silent. If it repeats, it is still opened again
      // for its next date, so completing it skips just one occurrence.
      if (!completed) emit('reminder:due', { reminderId: id, title, description, sound })
      // A repeating reminder isn't completed, but set to its next date.
      reminder.completed = !recurrence
      // Counts from the planned time and not from now, so a late check doesn't shift later dates.
      if (recurrence) reminder.remindAt = nextDate(new Date(at), recurrence).toISOString()
    }
  })

  api.get('/reminders', (call) => {
    const { completed, upcoming } = call.req.query()
    // The query holds text, so `completed` is compared with "true" or "false". Without it, both
    // kinds are returned.
    const matchingReminders = list.filter(
      (item) =>
        (completed === undefined || String(item.completed) === completed) &&
        (upcoming !== 'true' || (!item.completed && Date.parse(item.remindAt) > Date.now())),
    )
    // `filter` has made a new array, so sorting leaves the stored order alone. Times written by
    // `toISOString` sort correctly as text.
    return call.json(
      matchingReminders.sort((one, other) => one.remindAt.localeCompare(other.remindAt)),
    )
  })
  api.post('/reminders', async (call) => {
    allow(call, 'resident')
    const fields = reminderFields(await bodyOf(call))
    const reminder: Reminder = { id: randomUUID(), ...fields, completed: false }
    list.push(reminder)
    return call.json(reminder, 201)
  })
  api.put('/reminders/:id', async (call) => {
    allow(call, 'resident')
    const reminder = find(list, call.req.param('id'), 'Reminder')
    // Optional fields that the request leaves out are cleared.
    const cleared = { description: undefined, recurrence: undefined }
    const fields = reminderFields(await bodyOf(call))
    // Compares with the old time, so it has to come before the fields are assigned.
    const at = Date.parse(fields.remindAt)
    // A reminder that was due and is then postponed has to ring again.
    if (at > Date.parse(reminder.remindAt) && at > Date.now()) reminder.completed = false
    return call.json(Object.assign(reminder, cleared, fields))
  })
  api.patch('/reminders/:id/complete', (call) => {
    allow(call, 'resident')
    const reminder = find(list, call.req.param('id'), 'Reminder')
    reminder.completed = true
    return call.json(reminder)
  })
  api.delete('/reminders/:id', (call) => {
    allow(call, 'resident')
    list.splice(list.indexOf(find(list, call.req.param('id'), 'Reminder')), 1)
    return call.json({ success: true })
  })
}

function reminderFields(body: Body): Omit<Reminder, 'id' | 'completed'> {
  // Any text that `Date` can read is accepted and stored in UTC: "2024-06-21T09:00+02:00" becomes
  // "2024-06-21T07:00:00.000Z".
  const at = new Date(textOf(body, 'remindAt'))
  if (Number.isNaN(at.getTime())) throw new HubError(400, 'remindAt must be a time')
  // Returns an object to spread, which is empty if the field is missing. Null is refused like any
  // other value that isn't text.
  const optional = (name: string) => {
    if (body[name] === undefined) return {}
    if (typeof body[name] !== 'string') throw new HubError(400, `${name} must be text`)
    return { [name]: body[name] }
  }
  return {
    title: textOf(body, 'title'),
    ...optional('description'),
    remindAt: at.toISOString(),
    ...optional('recurrence'),
    sound: textOf(body, 'sound'),
  }
}

/**
 * Returns the next date of a recurrence rule. It only supports the rules that the client creates.
 */
function nextDate(from: Date, rule: string): Date {
  // Works on a copy, so the caller's date stays unchanged. The date is moved in local time, which
  // keeps the hour when the clocks change.
  const at = new Date(from)
  // Has to be tested first, since a rule for weekdays can contain "WEEKLY" too. From a Friday, the
  // loop passes Saturday and Sunday and stops on Monday. A rule that matches none of the tests
  // repeats daily.
  if (rule.includes('BYDAY=MO,TU,WE,TH,FR')) {
    do at.setDate(at.getDate() + 1)
    while ([0, 6].includes(at.getDay()))
  } else if (rule.includes('MONTHLY')) at.setMonth(at.getMonth() + 1)
  else at.setDate(at.getDate() + (rule.includes('WEEKLY') ? 7 : 1))
  return at
}

/**
 * Both limits are allowed values. A number sent as text, such as "5", is refused and not
 * converted.
 */
function integerIn(value: unknown, name: string, min: number, max: number): number {
  if (typeof value !== 'number' || !Number.isInteger(value) || value < min || value > max) {
    throw new HubError(400, `${name} must be a whole number from ${min} to ${max}`)
  }
  return value
}

/**
 * Local time with leading zeros, so five past seven gives "07:05".
 */
const timeOfDay = (date: Date) =>
  [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
