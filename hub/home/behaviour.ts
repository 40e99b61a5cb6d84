import type { Hub } from '../hub'
import { curveOf, rateOf, rounded } from './curves'
import type { Home, SentDevice, SentValue, Source } from './home'

/* Simulates how devices react to commands, and which values change by themselves. */

const GLIDE_MS = 400
/**
 * Percent per `GLIDE_MS`. A shade takes about twenty seconds from open to closed, a dimmer eight
 * seconds from dark to bright.
 */
const SHADE_STRIDE = 2
const DIM_STRIDE = 5
const STRIKE_OPEN_MS = 5000
const EXIT_DELAY_MS = 10_000
const MOTION_MS = 20_000
/** How many devices get new measured values each second. */
const DEVICES_A_SECOND = 3

/** These values follow the target temperature instead of a curve. */
const heated = /^current_temperature$|_output$/

interface Glide {
  key: string
  target: number
  stride: number
}

interface Command {
  device: SentDevice
  key: string
  wish: unknown
  set: (key: string, value: unknown) => void
}

const valueOf = (device: SentDevice, key: string) =>
  device.values.find(({ valueKey }) => valueKey === key)
const read = (device: SentDevice, key: string) => valueOf(device, key)?.currentValue

export function createBehaviour(home: Home) {
  let hub: Hub | undefined
  const gliding = new Map<string, Glide>()

  /**
   * Effects of a command, by the device's `deviceControl` and the key of the value. Values without
   * a rule are simply set.
   */
  const rules: Record<string, (command: Command) => void> = {
    'light.brightness': ({ device, wish, set }) => {
      set('brightness', wish)
      if (read(device, 'on_off') !== Number(wish) > 0) set('on_off', Number(wish) > 0)
    },
    'light.dim_step': ({ device, wish, set }) => {
      const { decr_incr, data } = wish as { decr_incr?: number; data?: number }
      if (!data) gliding.delete(device.id)
      else {
        gliding.set(device.id, {
          key: 'brightness',
          target: decr_incr ? 100 : 1,
          stride: DIM_STRIDE,
        })
        if (decr_incr && !read(device, 'on_off')) set('on_off', true)
      }
    },
    'light.on_off': ({ device, wish, set }) => {
      set('on_off', wish)
      if (wish && read(device, 'brightness') === 0) set('brightness', 100)
    },
    'cover.position': ({ device, wish }) => travel(device, Number(wish)),
    'cover.move_up': ({ device }) => travel(device, 0),
    'cover.move_down': ({ device }) => travel(device, 100),
    'cover.stop': ({ device, wish, set }) => {
      if (wish) gliding.delete(device.id)
      set('stop', wish)
    },
    'strike_lock.unlock': ({ wish, set }) => {
      set('unlock', wish)
      if (wish) hub?.after(STRIKE_OPEN_MS, () => set('unlock', false))
    },
    'alarm.state': ({ device, wish, set }) => {
      if (wish !== 'armed_away') return set('state', wish)
      set('state', 'arming')
      const asked = valueOf(device, 'state')!.lastUpdated
      hub?.after(EXIT_DELAY_MS, () => {
        if (valueOf(device, 'state')!.lastUpdated === asked) set('state', wish)
      })
    },
    'binary_sensor.binary_sensor_alarm__armed': ({ device, wish, set }) => {
      set('binary_sensor_alarm__armed', wish)
      if (!wish && read(device, 'binary_sensor_alarm__alarm'))
        set('binary_sensor_alarm__alarm', false)
    },
    'fan.fan_speed_percentage': ({ device, wish, set }) => {
      set('fan_speed_percentage', wish)
      if (read(device, 'on_off') !== Number(wish) > 0) set('on_off', Number(wish) > 0)
    },
    'climate.operation_mode': ({ wish, set }) => {
      set('operation_mode', wish)
      const target = { 1: 21.5, 2: 19, 3: 17.5, 4: 7 }[Number(wish)]
      if (target) set('target_temperature', target)
    },
  }

  function command(deviceId: string, key: string, wish: unknown, source: Source) {
    const device = home.devices.find(({ id }) => id === deviceId)
    if (!device) return
    const set = (valueKey: string, value: unknown) =>
      home.setValue(deviceId, valueKey, value, source)
    if (/^operation_mode_/.test(key)) {
      // Only one operation mode can be on at a time.
      for (const { valueKey, currentValue } of device.values) {
        if (/^operation_mode_/.test(valueKey) && valueKey !== key && currentValue)
          set(valueKey, false)
      }
    }
    const rule = rules[`${device.deviceControl}.${key}`]
    if (rule) rule({ device, key, wish, set })
    else set(key, wish)
    if (/temperature|effective_target/.test(key)) heat(device)
  }

  function travel(device: SentDevice, target: number) {
    if (!valueOf(device, 'position')) return
    gliding.set(device.id, { key: 'position', target, stride: SHADE_STRIDE })
  }

  function glide() {
    for (const [id, { key, target, stride }] of gliding) {
      const device = home.devices.find((item) => item.id === id)
      const position = Number(device && read(device, key))
      const way = target - position
      const next = Math.abs(way) <= stride ? target : position + Math.sign(way) * stride
      if (next === target || !device) gliding.delete(id)
      home.setValue(id, key, next)
    }
  }

  /** Updates the power that a device uses as soon as it is switched. */
  function react(device: SentDevice, { valueKey, currentValue: on }: SentValue) {
    if (valueKey !== 'on_off') return
    const meter = valueOf(device, 'energy')
    if (meter) meter.lastUpdated = new Date().toISOString()
    const power = valueOf(device, 'active_power')
    if (!power) return
    const draw = on ? rounded(curveOf(power)?.(Date.now()) ?? 0, power) : 0
    home.setValue(device.id, 'active_power', draw)
  }

  /**
   * Moves the room temperature towards its target by up to `warm` degrees, and adjusts the valve at
   * once.
   */
  function heat(device: SentDevice, warm = 0) {
    const target = Number(read(device, 'effective_target') ?? read(device, 'target_temperature'))
    const room = valueOf(device, 'current_temperature')
    if (!room || Number.isNaN(target)) return
    const now = Number(room.currentValue)
    const next = rounded(now + Math.max(-warm, Math.min(warm, target - now)), room)
    if (next !== now) home.setValue(device.id, room.valueKey, next)
    for (const key of ['valve_output', 'heating_output']) {
      const output = Math.round(Math.max(0, Math.min(100, (target - next) * 50 + 8)))
      if (valueOf(device, key) && read(device, key) !== output)
        home.setValue(device.id, key, output)
    }
  }

  let nextDevice = 0
  function drift() {
    for (let count = 0; count < DEVICES_A_SECOND; count++) {
      const device = home.devices[nextDevice++ % home.devices.length]
      if (device) updateMeasurements(device)
    }
  }

  function updateMeasurements(device: SentDevice) {
    if (read(device, 'on_off') === false) return
    heat(device, 0.1)
    const now = Date.now()
    for (const value of device.values) {
      const curve = curveOf(value)
      let next = Number(value.currentValue)
      if (value.loggingType === 'Counter') {
        const hours = (now - Date.parse(value.lastUpdated ?? '')) / 3_600_000
        next += rateOf(value)(now) * hours
      } else if (curve && !heated.test(value.valueKey)) next = curve(now)
      else continue
      next = rounded(next, value)
      if (next !== value.currentValue) home.setValue(device.id, value.valueKey, next)
    }
    const isDeserted = home.securityZones.some(({ mode }) => mode === 'ARMED_AWAY')
    if (!isDeserted && read(device, 'occupancy') === false && Math.random() < 0.15) {
      home.setValue(device.id, 'occupancy', true)
      hub?.after(MOTION_MS, () => home.setValue(device.id, 'occupancy', false))
    }
  }

  return {
    command,
    react,
    start(running: Hub, drifting: boolean) {
      hub = running
      hub.every(GLIDE_MS, glide)
      if (!drifting) return
      hub.every(1000, drift)
    },
  }
}
