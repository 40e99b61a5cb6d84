import type { SentDevice, SentValue } from './home'
import { draft, flag, notice, withValues } from './make'

/* Small automations that run on the hub. They tell their state through values of the device that
   they serve, keyed `{type}__{state}`. */

export interface SentAutomation {
  id: string
  name: string
  automationType: string
  enabled: boolean
  config: Record<string, unknown>
  deviceId: string
  bindings: { bindingRole: string; valueId: string }[]
}

interface Plan {
  type: string
  name: string
  /** Value ids by role; the first belongs to the device that carries the automation. */
  roles: Record<string, string>
  enabled?: boolean
  config?: Record<string, unknown>
}

const plans: Plan[] = [
  {
    type: 'light_motion_switch',
    name: 'Hall light follows motion',
    roles: { output: 'hall-light.on_off', trigger: 'hall-motion.occupancy' },
    config: { seconds: 90 },
  },
  {
    type: 'light_motion_switch',
    name: 'Path lights welcome you',
    roles: { output: 'path-lights.on_off', trigger: 'driveway-motion.occupancy' },
    config: { seconds: 180 },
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
  },
  {
    type: 'light_external_switch',
    name: 'Landing light by the hall panel',
    roles: { output: 'landing-light.on_off' },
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
  },
  {
    type: 'shade_rain_protection',
    name: 'Awning in when it rains',
    roles: { output: 'awning.position' },
  },
  {
    type: 'shade_sun_tracking',
    name: 'Slats follow the sun',
    roles: { output: 'living-blinds.position', output_tilt: 'living-blinds.tilt' },
  },
  {
    type: 'irrigation_controller',
    name: 'Lawn at dawn',
    roles: { zone: 'lawn-sprinklers.on_off' },
  },
  {
    type: 'lock_webhook_trigger',
    name: 'Tell the neighbours',
    roles: { trigger: 'front-door.unlock' },
  },
]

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

const states: Record<string, () => Parameters<typeof withValues>[1]> = {
  light_motion_switch: () => [
    notice('timer_active', 'Motion Timer', false, unlogged),
    draft('time_remaining_seconds', 'Motion Timer Remaining', 'number', 0, {
      unit: 's',
      modeSettable: false,
    }),
  ],
  switch_off_timer: () => [
    notice('timer_active', 'Switch-Off Timer', false, unlogged),
    draft('scheduled_off_at', 'Switches off at', 'string', null, { modeSettable: false }),
  ],
  time_switch: () => [
    notice('schedule_active', 'Schedule', true, unlogged),
    draft('next_switch_at', 'Switches next at', 'string', null, { modeSettable: false }),
  ],
  binary_sensor_alarm: () => [
    flag('armed', 'Alarm Armed', true, { loggingType: 'Digital' }),
    flag('alarm', 'Alarm', false, { loggingType: 'Digital' }),
  ],
  shade_wind_protection: () => [notice('protection_active', 'Wind Protection')],
  shade_rain_protection: () => [notice('protection_active', 'Rain Protection')],
  shade_sun_tracking: () => [notice('sun_active', 'Sun Tracking')],
  irrigation_controller: () => [notice('running', 'Irrigation')],
}

/** Gives the device the values through which its automations tell their state. */
export const withAutomations = (device: SentDevice, all: SentAutomation[]) =>
  all
    .filter(({ deviceId }) => deviceId === device.id)
    .reduce((done, { automationType }) => {
      const drafts = states[automationType]?.() ?? []
      return withValues(
        done,
        drafts.map((value) => ({ ...value, valueKey: `${automationType}__${value.valueKey}` })),
      )
    }, device)

const category = (type: string) =>
  /^light/.test(type)
    ? 'light'
    : /^shade/.test(type)
      ? 'shade'
      : /alarm/.test(type)
        ? 'alarm'
        : 'timer'

/** What binds automations to this device, as the hub tells it. */
export const bindingsOf = (device: SentDevice, all: SentAutomation[]) =>
  all.flatMap((automation) =>
    automation.bindings.flatMap(({ bindingRole, valueId }) => {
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
