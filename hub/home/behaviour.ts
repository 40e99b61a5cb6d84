/*
 * Turns commands into changes of device values and lets values move over time. `command` looks up
 * a rule for the device and key, and the rule either sets values at once, starts a glide or
 * schedules a later change through the hub. Glides are kept in `activeGlides` and advanced by
 * `glide` on a timer, while a second timer gives a few devices at a time new measurements. `start`
 * has to be called first: until then there is no hub, so glides stand still and delayed changes
 * are not scheduled.
 */
import type { Hub } from '../hub'
import { curveOf, rateOf, roundValue } from './curves'
import type { Home, SentDevice, SentValue, Source } from './home'

/* Simulates how devices react to commands, and which values change by themselves. */

const GLIDE_MS = 400
/**
 * How far a shade and a dimmer move every `GLIDE_MS`, in percent. A shade takes about twenty
 * seconds from open to closed, a dimmer eight seconds from dark to bright.
 */
const SHADE_STRIDE = 2
const DIM_STRIDE = 5
const STRIKE_OPEN_MS = 5000
const EXIT_DELAY_MS = 10_000
const MOTION_MS = 20_000
/** How many devices get new measured values each second. */
const DEVICES_A_SECOND = 3

/** Matches the keys of values that are calculated from the target temperature, not from a curve. */
const heatedKeys = /^current_temperature$|_output$/

interface Glide {
  key: string
  target: number
  stride: number
}

interface Command {
  device: SentDevice
  key: string
  newValue: unknown
  /**
   * Sets a value of the same device, on behalf of the source that sent the command.
   */
  set: (key: string, value: unknown) => void
}

const valueOf = (device: SentDevice, key: string) =>
  device.values.find(({ valueKey }) => valueKey === key)
const readValue = (device: SentDevice, key: string) => valueOf(device, key)?.currentValue

export function createBehaviour(home: Home) {
  let hub: Hub | undefined
  // Keyed by device id, so a device has at most one glide, and a new target replaces the old one
  // midway.
  const activeGlides = new Map<string, Glide>()

  /**
   * Effects of a command, by the device's `deviceControl` and the key of the value. Values without
   * a rule are simply set.
   */
  const rules: Record<string, (command: Command) => void> = {
    'light.brightness': ({ device, newValue, set }) => {
      set('brightness', newValue)
      // `>` binds tighter than `!==`, so this compares the switch with “brightness above 0”.
      // Brightness 30 switches a dark light on, and 0 switches it off.
      if (readValue(device, 'on_off') !== Number(newValue) > 0) set('on_off', Number(newValue) > 0)
    },
    'light.dim_step': ({ device, newValue, set }) => {
      // Without `data`, the dimming ends where it is. Dimming down stops at 1, not 0, and only
      // dimming up switches the light on.
      const { decr_incr, data } = newValue as { decr_incr?: number; data?: number }
      if (!data) activeGlides.delete(device.id)
      else {
        activeGlides.set(device.id, {
          key: 'brightness',
          target: decr_incr ? 100 : 1,
          stride: DIM_STRIDE,
        })
        if (decr_incr && !readValue(device, 'on_off')) set('on_off', true)
      }
    },
    'light.on_off': ({ device, newValue, set }) => {
      set('on_off', newValue)
      // Otherwise the light would be on but dark.
      if (newValue && readValue(device, 'brightness') === 0) set('brightness', 100)
    },
    'cover.position': ({ device, newValue }) => moveShade(device, Number(newValue)),
    'cover.move_up': ({ device }) => moveShade(device, 0),
    'cover.move_down': ({ device }) => moveShade(device, 100),
    'cover.stop': ({ device, newValue, set }) => {
      if (newValue) activeGlides.delete(device.id)
      set('stop', newValue)
    },
    'strike_lock.unlock': ({ newValue, set }) => {
      set('unlock', newValue)
      if (newValue) hub?.after(STRIKE_OPEN_MS, () => set('unlock', false))
    },
    'alarm.state': ({ device, newValue, set }) => {
      // Only arming for an empty house waits; every other state applies at once.
      if (newValue !== 'armed_away') return set('state', newValue)
      set('state', 'arming')
      // Read after 'arming' is set, as a mark of this request. If the state has a different time
      // stamp when the delay ends, something else has changed it, and the delayed arming is
      // dropped.
      const requestedAt = valueOf(device, 'state')!.lastUpdated
      hub?.after(EXIT_DELAY_MS, () => {
        if (valueOf(device, 'state')!.lastUpdated === requestedAt) set('state', newValue)
      })
    },
    'binary_sensor.binary_sensor_alarm__armed': ({ device, newValue, set }) => {
      set('binary_sensor_alarm__armed', newValue)
      // Disarming also ends an alarm that is going off.
      if (!newValue && readValue(device, 'binary_sensor_alarm__alarm'))
        set('binary_sensor_alarm__alarm', false)
    },
    'fan.fan_speed_percentage': ({ device, newValue, set }) => {
      set('fan_speed_percentage', newValue)
      if (readValue(device, 'on_off') !== Number(newValue) > 0) set('on_off', Number(newValue) > 0)
    },
    'climate.operation_mode': ({ newValue, set }) => {
      set('operation_mode', newValue)
      // A mode without an entry leaves the target temperature as it was.
      const target = { 1: 21.5, 2: 19, 3: 17.5, 4: 7 }[Number(newValue)]
      if (target) set('target_temperature', target)
    },
  }

  function command(deviceId: string, key: string, newValue: unknown, source: Source) {
    const device = home.devices.find(({ id }) => id === deviceId)
    if (!device) return
    const set = (valueKey: string, value: unknown) =>
      home.setValue(deviceId, valueKey, value, source)
    // The final underscore keeps out plain `operation_mode`, which has a rule of its own.
    if (/^operation_mode_/.test(key)) {
      // Only one operation mode can be on at a time.
      for (const { valueKey, currentValue } of device.values) {
        if (/^operation_mode_/.test(valueKey) && valueKey !== key && currentValue)
          set(valueKey, false)
      }
    }
    const rule = rules[`${device.deviceControl}.${key}`]
    if (rule) rule({ device, key, newValue, set })
    else set(key, newValue)
    // The valve reacts to a new target at once, while the room temperature stays the same because
    // no `maxStep` is passed.
    if (/temperature|effective_target/.test(key)) adjustHeating(device)
  }

  function moveShade(device: SentDevice, target: number) {
    if (!valueOf(device, 'position')) return
    activeGlides.set(device.id, { key: 'position', target, stride: SHADE_STRIDE })
  }

  function glide() {
    for (const [id, { key, target, stride }] of activeGlides) {
      const device = home.devices.find((item) => item.id === id)
      const position = Number(device && readValue(device, key))
      const distance = target - position
      // The last step is shortened to land exactly on the target: with a stride of 2, a shade at
      // 95 goes to 97, 99 and 100. Deleting the current entry while looping over a `Map` is
      // allowed.
      const next = Math.abs(distance) <= stride ? target : position + Math.sign(distance) * stride
      if (next === target || !device) activeGlides.delete(id)
      home.setValue(id, key, next)
    }
  }

  /** Updates the power that a device uses as soon as the device is switched on or off. */
  function updatePower(device: SentDevice, { valueKey, currentValue: on }: SentValue) {
    if (valueKey !== 'on_off') return
    const meter = valueOf(device, 'energy')
    // The counter grows by the time since `lastUpdated`. A device that is off gets no
    // measurements, so without this line its hours off would be counted as use once it is on
    // again.
    if (meter) meter.lastUpdated = new Date().toISOString()
    const power = valueOf(device, 'active_power')
    if (!power) return
    const watts = on ? roundValue(curveOf(power)?.(Date.now()) ?? 0, power) : 0
    home.setValue(device.id, 'active_power', watts)
  }

  /**
   * Moves the room temperature towards its target by up to `maxStep` degrees, and opens or closes
   * the valve to match. Without `maxStep`, only the valve changes.
   */
  function adjustHeating(device: SentDevice, maxStep = 0) {
    const target = Number(
      readValue(device, 'effective_target') ?? readValue(device, 'target_temperature'),
    )
    const room = valueOf(device, 'current_temperature')
    if (!room || Number.isNaN(target)) return
    const currentTemperature = Number(room.currentValue)
    const next = roundValue(
      currentTemperature + Math.max(-maxStep, Math.min(maxStep, target - currentTemperature)),
      room,
    )
    if (next !== currentTemperature) home.setValue(device.id, room.valueKey, next)
    for (const key of ['valve_output', 'heating_output']) {
      // At the target the valve is 8 percent open. With a target of 21.5 and a room at 20.1, it is
      // 1.4 * 50 + 8 = 78. It is fully open from 1.84 degrees below the target and closed from
      // 0.16 above.
      const output = Math.round(Math.max(0, Math.min(100, (target - next) * 50 + 8)))
      if (valueOf(device, key) && readValue(device, key) !== output)
        home.setValue(device.id, key, output)
    }
  }

  let nextDevice = 0
  function updateNextDevices() {
    for (let count = 0; count < DEVICES_A_SECOND; count++) {
      // Goes round all devices in turn: with 30 devices, each has its turn every ten seconds.
      const device = home.devices[nextDevice++ % home.devices.length]
      if (device) updateMeasurements(device)
    }
  }

  function updateMeasurements(device: SentDevice) {
    if (readValue(device, 'on_off') === false) return
    adjustHeating(device, 0.1)
    const now = Date.now()
    for (const value of device.values) {
      const curve = curveOf(value)
      let next = Number(value.currentValue)
      if (value.loggingType === 'Counter') {
        // Half an hour at a rate of 2 adds 1 to the counter.
        const hours = (now - Date.parse(value.lastUpdated ?? '')) / 3_600_000
        next += rateOf(value)(now) * hours
      } else if (curve && !heatedKeys.test(value.valueKey)) next = curve(now)
      else continue
      next = roundValue(next, value)
      if (next !== value.currentValue) home.setValue(device.id, value.valueKey, next)
    }
    const isNobodyHome = home.securityZones.some(({ mode }) => mode === 'ARMED_AWAY')
    // A sensor reports motion in about 15 percent of its turns, but not while a zone is armed for
    // an empty house.
    if (!isNobodyHome && readValue(device, 'occupancy') === false && Math.random() < 0.15) {
      home.setValue(device.id, 'occupancy', true)
      hub?.after(MOTION_MS, () => home.setValue(device.id, 'occupancy', false))
    }
  }

  return {
    command,
    updatePower,
    // Shades and dimmers move in any case; only measurements and random motion depend on
    // `simulateActivity`.
    start(running: Hub, simulateActivity: boolean) {
      hub = running
      hub.every(GLIDE_MS, glide)
      if (!simulateActivity) return
      hub.every(1000, updateNextDevices)
    },
  }
}
