/*
 * Holds the behaviour of the automations in two tables keyed by automation type: `onChange` reacts
 * to value events and `everySecond` to the tick. Handlers get a fresh `Job` on every call, and
 * what they must remember lies in values of the device, not in variables here. The two tables work
 * together through these values: a change starts a timer, the tick runs it down and commands the
 * output off, and the resulting value event clears the timer.
 */
import type { SentAutomation } from '../home/automations'
import type { SentValue } from '../home/home'
import type { Hub } from '../hub'

/*
 * Runs the automations of devices. An automation runs whenever one of the values that it is bound
 * to changes. Timers and switching times are checked once a second.
 */

interface Change {
  role: string
  value: SentValue
  /**
   * The value before the change. Handlers that react to crossing a limit compare it with the
   * present value.
   */
  before: unknown
}

/** An automation together with functions that read and set the values it is bound to. */
interface Job {
  name: string
  /**
   * Settings as they were stored, where a number may still be text, so handlers convert them
   * before calculating.
   */
  config: Record<string, unknown>
  /** Returns the current values that are bound to this role. */
  read: (role: string) => unknown[]
  /**
   * Commands all values bound to the role, so one automation can switch several outputs.
   */
  command: (role: string, newValue: unknown) => void
  /**
   * Returns one value of the automation's state, such as `timer_active`. The state is stored in the
   * values of the device.
   */
  state: (key: string) => unknown
  /**
   * Writes the given state keys and passes over those for which the device has no value.
   */
  setState: (state: Record<string, unknown>) => void
}

export function runAutomations({ home, internalEvents, every, simulateActivity }: Hub) {
  // Looked up by id each time, because the list of values of a device can be replaced while the
  // hub runs.
  const valueOf = (id: string) =>
    home.devices.flatMap((device) => device.values).find((value) => value.id === id)

  function jobOf({ name, automationType, config, deviceId, bindings }: SentAutomation): Job {
    // A binding whose value no longer exists yields an empty list and simply drops out.
    const boundValues = (role: string) =>
      bindings
        .filter(({ bindingRole }) => bindingRole === role)
        .flatMap(({ valueId }) => valueOf(valueId) ?? [])
    // State keys carry the type as a prefix: `timer_active` of a `light_motion_switch` is stored
    // as `light_motion_switch__timer_active`.
    const stateValue = (key: string) =>
      home.devices
        .find(({ id }) => id === deviceId)
        ?.values.find(({ valueKey }) => valueKey === `${automationType}__${key}`)
    return {
      name,
      config,
      read: (role) => boundValues(role).map(({ currentValue }) => currentValue),
      command: (role, newValue) =>
        boundValues(role).forEach((value) =>
          home.command(value.deviceId, value.valueKey, newValue, 'automation'),
        ),
      state: (key) => stateValue(key)?.currentValue,
      setState(state) {
        for (const [key, next] of Object.entries(state)) {
          const value = stateValue(key)
          // Unchanged state isn't written again, so a tick that finds the same `next_switch_at`
          // sets nothing.
          if (value && value.currentValue !== next)
            home.setValue(deviceId, value.valueKey, next, 'automation')
        }
      },
    }
  }

  // The limit itself doesn't count as above, and neither does a value that is no number.
  const isAbove = ({ config }: Job, value: unknown) => Number(value) > Number(config.above)

  /**
   * Returns a handler that moves a shade to its configured position when a measured value gets too
   * high.
   */
  const createShadeHandler =
    (state: string) =>
    (job: Job, { role, value, before }: Change) => {
      // Movements of the shade itself are no measurements and must not be compared with the limit.
      if (role === 'output' || role === 'output_tilt') return
      const isHigh = isAbove(job, value.currentValue)
      job.setState({ [state]: isHigh })
      // Moves the shade only when the limit is crossed. With a limit of 40, a step from 38 to 45
      // moves it, but one from 45 to 50 doesn't, so a shade that someone has moved in the meantime
      // stays where it is.
      if (isHigh && !isAbove(job, before)) job.command('output', job.config.position)
    }

  const onChange: Record<string, (job: Job, change: Change) => void> = {
    light_motion_switch(job, { role, value }) {
      if (role === 'trigger' && value.currentValue === true && job.config.goes_on)
        job.command('output', true)
      // Read after the command, so that a light that has just been switched on starts its timer in
      // the same run. Each change of trigger or output sets the countdown back to the full time.
      const isOn = job.read('output')[0] === true
      job.setState({
        timer_active: isOn,
        time_remaining_seconds: isOn ? Number(job.config.seconds) : 0,
      })
    },
    switch_off_timer(job, { value }) {
      const isOn = value.currentValue === true
      // Stored as a point in time: switched on at 12:00:00 with 900 seconds gives 12:15:00.
      // Switching off by hand replaces it with null and so cancels the timer.
      const end = Date.now() + Number(job.config.seconds) * 1000
      job.setState({
        timer_active: isOn,
        scheduled_off_at: isOn ? new Date(end).toISOString() : null,
      })
    },
    light_brightness_switch(job, { role, value, before }) {
      const isDark = (lux: unknown) => Number(lux) < Number(job.config.lux)
      // Acts only when dark turns to light or back. With a limit of 40, 45 to 35 switches on, 35
      // to 30 does nothing, and 30 to 40 switches off, as 40 is not below the limit.
      if (role === 'brightness' && isDark(value.currentValue) !== isDark(before))
        job.command('output', isDark(value.currentValue))
    },
    light_external_switch(job, { role, value }) {
      const on = value.currentValue === true
      // Names the one mode that blocks this direction. With `follow`, or without a mode, both
      // directions pass.
      const unwanted = on ? 'off_only' : 'on_only'
      if (role === 'trigger' && job.config.mode !== unwanted) job.command('output', on)
    },
    analog_threshold_alarm(job, { value, before }) {
      // Tells people once per crossing: with a limit of 25, 24 to 26 sends a message and 26 to 27
      // doesn't.
      if (!isAbove(job, value.currentValue) || isAbove(job, before)) return
      // An empty message falls back to the name and reading of the value.
      const message = String(job.config.message || `${value.name}: ${String(value.currentValue)}`)
      internalEvents.emit('tell', undefined, job.name, message)
    },
    binary_sensor_alarm(job, { value }) {
      // Never writes false, so the alarm stays raised when the sensor goes quiet again.
      if (value.currentValue === true && job.state('armed')) job.setState({ alarm: true })
    },
    shade_wind_protection: createShadeHandler('protection_active'),
    shade_rain_protection: createShadeHandler('protection_active'),
    shade_sun_tracking: createShadeHandler('sun_active'),
    irrigation_controller: (job) => job.setState({ running: job.read('zone').includes(true) }),
    heat_demand(job, { role }) {
      // One source is enough: shares of 5 and 12 with a limit of 10 mean that heat is needed.
      const isNeeded = job.read('heat_source').some((share) => isAbove(job, share))
      if (role === 'heat_source' && job.read('output')[0] !== isNeeded)
        job.command('output', isNeeded)
    },
  }

  const everySecond: Record<string, (job: Job) => void> = {
    light_motion_switch(job) {
      if (!job.state('timer_active')) return
      const isEmpty = !job.read('trigger').includes(true)
      // While a trigger is still true the countdown stays at its full length, so the time counts
      // from the end of the movement.
      const remainingSeconds = isEmpty
        ? Number(job.state('time_remaining_seconds')) - 1
        : job.config.seconds
      if (Number(remainingSeconds) > 0) job.setState({ time_remaining_seconds: remainingSeconds })
      else job.command('output', false)
    },
    switch_off_timer(job) {
      // The end time is cleared by `onChange` once the output is off. Until then each tick repeats
      // the command.
      if (isPast(job.state('scheduled_off_at'))) job.command('output', false)
    },
    time_switch(job) {
      const { on, off } = job.config
      const nextSwitchAt = job.state('next_switch_at')
      // Has to come before the new time is stored, which always lies in the future. The due time
      // tells the direction: with on at 07:00 and off at 22:00, local time "07:00:00" starts with
      // the on time and switches on, while "22:00:00" switches off.
      if (simulateActivity && isPast(nextSwitchAt))
        job.command('output', new Date(String(nextSwitchAt)).toTimeString().startsWith(String(on)))
      // ISO times in UTC sort by date as plain text. At noon, off today at 22:00 comes before on
      // tomorrow at 07:00.
      job.setState({ next_switch_at: [nextTime(on), nextTime(off)].sort()[0] })
    },
  }

  internalEvents.on('value', (value, before) => {
    for (const automation of home.automations) {
      // A value that is bound twice in one automation counts with its first role only.
      const binding = automation.bindings.find(({ valueId }) => valueId === value.id)
      if (!binding || !automation.enabled) continue
      const change = { role: binding.bindingRole, value, before }
      onChange[automation.automationType]?.(jobOf(automation), change)
    }
  })

  function tick() {
    for (const automation of home.automations) {
      if (automation.enabled) everySecond[automation.automationType]?.(jobOf(automation))
    }
  }
  // Runs once at the start, so that time switches know their next switching time without waiting
  // for the first second.
  tick()
  every(1000, tick)

  return {
    /**
     * Starts a new or changed automation with the present state of its output, for example a timer
     * for a light that is already on.
     */
    begin(automation: SentAutomation) {
      const output = automation.bindings.find(({ bindingRole }) => bindingRole === 'output')
      const value = output && valueOf(output.valueId)
      if (!value || !automation.enabled) return
      // The role is `output` and both values are equal, so handlers that wait for a trigger or a
      // crossing send no command.
      const change = { role: 'output', value, before: value.currentValue }
      onChange[automation.automationType]?.(jobOf(automation), change)
    },
  }
}

/**
 * A missing time is never past, and neither is text that can't be read as a date.
 */
const isPast = (time: unknown) => Boolean(time) && Date.parse(String(time)) <= Date.now()

/** Returns when it will next be this time of the day, such as 07:00. */
function nextTime(clock: unknown): string {
  const [hours = 0, minutes = 0] = String(clock).split(':').map(Number)
  const time = new Date()
  time.setHours(hours, minutes, 0, 0)
  // A time that is just now counts as over and moves to tomorrow, which keeps a time switch from
  // firing twice. Adding a calendar day instead of 24 hours keeps the clock time when daylight
  // saving changes.
  if (time.getTime() <= Date.now()) time.setDate(time.getDate() + 1)
  return time.toISOString()
}
