/*
 * Expands a list of short plans into automation records and keeps the values of devices in step
 * with them. `automations` derives the id, the device and the bindings of a record from its plan.
 * `withAutomations` then gives a device the state values that its automation types need, as listed
 * in `stateValues`. `bindingsOf` goes the other way, from the values of a device to the
 * automations that refer to them. Plans and bindings name a value by its id, such as
 * `hall-light.on_off`, in which the part before the dot is the device's id.
 */
import type { AutomationChange } from '@/devices/automations/deviceAutomations'
import type { SentDevice, SentValue } from './home'
import { valueDraft, flag, detection, withValues } from './valueBuilders'

/*
 * Automations of single devices. Each automation stores its state in values of its device, with
 * keys of the form `{type}__{state}`.
 */

export interface SentAutomation extends AutomationChange {
  id: string
  automationType: string
  /**
   * The device that holds the state values. Other devices can take part through `bindings`.
   */
  deviceId: string
}

interface Plan {
  type: string
  name: string
  /** Value ids by role. The first value belongs to the device that has the automation. */
  roles: Record<string, string>
  /**
   * A plan without this field is switched on.
   */
  enabled?: boolean
  config?: Record<string, unknown>
}

/**
 * The position in this list becomes part of the automation's id, so a plan inserted in the middle
 * renumbers those after it. Within `roles`, the order matters too, because the first entry
 * determines the device.
 */
const plans: Plan[] = [
  {
    type: 'light_motion_switch',
    name: 'Hall light follows motion',
    roles: { output: 'hall-light.on_off', trigger: 'hall-motion.occupancy' },
    config: { seconds: 90, goes_on: true },
  },
  {
    type: 'light_motion_switch',
    name: 'Path lights welcome you',
    roles: { output: 'path-lights.on_off', trigger: 'driveway-motion.occupancy' },
    config: { seconds: 180, goes_on: true },
    enabled: false,
  },
  {
    type: 'switch_off_timer',
    name: 'Fan stops after a quarter of an hour',
    roles: { output: 'bathroom-fan.on_off' },
    config: { seconds: 900 },
  },
  {
    type: 'time_switch',
    name: 'Coffee at half past six',
    roles: { output: 'coffee-machine.on_off' },
    config: { on: '06:30', off: '08:30' },
  },
  {
    type: 'light_brightness_switch',
    name: 'Terrace lights at dusk',
    roles: { output: 'terrace-lights.on_off', brightness: 'weather-station.illuminance' },
    config: { lux: 40 },
  },
  {
    type: 'light_external_switch',
    name: 'Landing light on when there is smoke',
    roles: { output: 'landing-light.on_off', trigger: 'landing-smoke.state' },
    config: { mode: 'on_only' },
  },
  {
    type: 'analog_threshold_alarm',
    name: 'Freezer too warm',
    roles: { trigger: 'freezer.temperature' },
    config: { above: -12 },
  },
  ...['terrace-door', 'front-door-contact', 'kitchen-smoke', 'utility-leak'].map((id) => ({
    type: 'binary_sensor_alarm',
    name: 'Sensor alarm',
    roles: { trigger: `${id}.state` },
  })),
  {
    type: 'shade_wind_protection',
    name: 'Awning in when it blows',
    roles: { output: 'awning.position', trigger: 'weather-station.wind_speed' },
    config: { above: 40, position: 0 },
  },
  {
    type: 'shade_rain_protection',
    name: 'Awning in when it rains',
    roles: { output: 'awning.position', trigger: 'weather-station.rain_today' },
    config: { above: 1, position: 0 },
  },
  {
    type: 'shade_sun_tracking',
    name: 'Slats follow the sun',
    roles: {
      output: 'living-blinds.position',
      output_tilt: 'living-blinds.tilt',
      brightness: 'weather-station.illuminance',
    },
    config: { above: 20000, position: 70 },
  },
  {
    type: 'irrigation_controller',
    name: 'Lawn at dawn',
    roles: { zone: 'lawn-sprinklers.on_off' },
    config: { start: '05:30', minutes: 15 },
  },
  {
    type: 'lock_webhook_trigger',
    name: 'Tell the neighbours',
    roles: { trigger: 'front-door.unlock' },
    config: { url: 'https://neighbours.example/door', method: 'POST' },
  },
]

/**
 * The first role of 'Hall light follows motion' is `hall-light.on_off`, so its `deviceId` is
 * `hall-light`, and the motion sensor appears only in the bindings. The `config` objects are those
 * of the plans, not copies, so changing one in place would show up in later calls.
 */
export const automations = (): SentAutomation[] =>
  plans.map(({ type, name, roles, enabled = true, config = {} }, index) => ({
    id: `automation-${index + 1}`,
    name,
    automationType: type,
    enabled,
    config,
    deviceId: Object.values(roles)[0]!.split('.')[0]!,
    bindings: Object.entries(roles).map(([bindingRole, valueId]) => ({ bindingRole, valueId })),
  }))

const unlogged = { loggingType: 'None' } as const

/**
 * The state values by automation type, with keys that still lack the `{type}__` prefix. Each entry
 * is a function, so that devices don't share the draft objects. A type that is missing here, such
 * as `light_external_switch`, keeps no state on its device. `withAutomations` also uses these
 * names to recognise which existing values belong to automations.
 */
const stateValues: Record<string, () => Parameters<typeof withValues>[1]> = {
  light_motion_switch: () => [
    detection('timer_active', 'Motion Timer', false, unlogged),
    valueDraft('time_remaining_seconds', 'Motion Timer Remaining', 'number', 0, {
      unit: 's',
      modeSettable: false,
    }),
  ],
  switch_off_timer: () => [
    detection('timer_active', 'Switch-Off Timer', false, unlogged),
    valueDraft('scheduled_off_at', 'Switches off at', 'string', null, { modeSettable: false }),
  ],
  time_switch: () => [
    detection('schedule_active', 'Schedule', true, unlogged),
    valueDraft('next_switch_at', 'Switches next at', 'string', null, { modeSettable: false }),
  ],
  binary_sensor_alarm: () => [
    flag('armed', 'Alarm Armed', true, { loggingType: 'Digital' }),
    flag('alarm', 'Alarm', false, { loggingType: 'Digital' }),
  ],
  shade_wind_protection: () => [detection('protection_active', 'Wind Protection')],
  shade_rain_protection: () => [detection('protection_active', 'Rain Protection')],
  shade_sun_tracking: () => [detection('sun_active', 'Sun Tracking')],
  irrigation_controller: () => [detection('running', 'Irrigation')],
}

/**
 * Returns the device with the values that hold the state of its automations. Missing values are
 * added, and those of deleted automations are removed.
 */
export function withAutomations(device: SentDevice, all: SentAutomation[]): SentDevice {
  // A set, because two automations of the same type on one device share one group of values.
  // Disabled automations count as well.
  const types = new Set(
    all.filter(({ deviceId }) => deviceId === device.id).map((item) => item.automationType),
  )
  // `timer_active` of a `light_motion_switch` becomes `light_motion_switch__timer_active`.
  const drafts = [...types].flatMap((type) =>
    (stateValues[type]?.() ?? []).map((value) => ({
      ...value,
      valueKey: `${type}__${value.valueKey}`,
    })),
  )
  const has = (list: { valueKey: string }[], key: string) =>
    list.some(({ valueKey }) => valueKey === key)
  // A value stays if its prefix is not a type with state, or if a current automation still needs
  // it. `on_off` has no `__`, so the whole key is compared and the value stays. Values that stay
  // keep their current content instead of going back to the draft's initial one.
  const values = device.values.filter(
    ({ valueKey }) => !(valueKey.split('__')[0]! in stateValues) || has(drafts, valueKey),
  )
  return withValues(
    { ...device, values },
    drafts.filter(({ valueKey }) => !has(values, valueKey)),
  )
}

/**
 * The tests run from top to bottom, and whatever matches none of them is a timer:
 * `irrigation_controller` and `lock_webhook_trigger` both end up there.
 */
const category = (type: string) =>
  /^light/.test(type)
    ? 'light'
    : /^shade/.test(type)
      ? 'shade'
      : /alarm/.test(type)
        ? 'alarm'
        : 'timer'

/**
 * Returns the bindings of automations to this device's values, in the form in which clients get
 * them.
 */
export const bindingsOf = (device: SentDevice, all: SentAutomation[]) =>
  all.flatMap((automation) =>
    automation.bindings.flatMap(({ bindingRole, valueId }) => {
      // The search covers this device only, and an empty array drops the binding from the result.
      // An automation that links a light and a sensor is therefore listed for both devices, each
      // time with just that device's role.
      const value: SentValue | undefined = device.values.find(({ id }) => id === valueId)
      if (!value) return []
      return {
        automation_id: automation.id,
        automation_name: automation.name,
        automation_type: automation.automationType,
        category: category(automation.automationType),
        enabled: automation.enabled,
        binding_role: bindingRole,
        value_key: value.valueKey,
        value_name: value.name,
      }
    }),
  )
