/*
 * Lists the automation types the hub offers, as plain data without behaviour. The routes in
 * `deviceAutomations.ts` use a definition to decide which devices it fits, which bindings it needs
 * and which settings are valid. `runAutomations.ts` then finds the behaviour by the same
 * `automationType` and reads settings and bindings by the keys and roles given here. Three small
 * builders fill in the parts that the definitions have in common.
 */
import type { AutomationTypeMeta, AutomationSetting } from '@/devices/automations/deviceAutomations'

/** A type of automation. `deviceTypes` lists the types of devices that can have it. */
export interface AutomationType extends AutomationTypeMeta {
  /**
   * Compared with the device's own type when an automation is created. Clients don't receive this
   * list with the definition.
   */
  deviceTypes: string[]
}

/**
 * The parts that a definition may leave out. A type without settings, such as
 * `binary_sensor_alarm`, passes no details at all and gets empty lists.
 */
type Details = Partial<Pick<AutomationTypeMeta, 'optionalBindings' | 'configSchema'>> & {
  /** Roles that can also be bound to values of other devices. */
  externalRoles?: string[]
}

/**
 * Derives `bindingMetadata` from the role lists, so a role must be in `requiredBindings` or
 * `optionalBindings` to be accepted in a request. Roles are local unless named in `externalRoles`:
 * for `light_motion_switch`, `output` gets `localOnly: true` and `trigger` gets `localOnly:
 * false`. Naming a role in `externalRoles` alone therefore adds no binding.
 */
const defineType = (
  deviceTypes: string[],
  automationType: string,
  icon: string,
  name: string,
  description: string,
  requiredBindings: string[],
  { externalRoles = [], optionalBindings = [], configSchema = [] }: Details = {},
): AutomationType => ({
  deviceTypes,
  automationType,
  icon,
  name,
  description,
  requiredBindings,
  optionalBindings,
  bindingMetadata: [...requiredBindings, ...optionalBindings].map((role) => ({
    role,
    localOnly: !externalRoles.includes(role),
  })),
  configSchema,
})

/**
 * Describes a number that must be given. The hub enforces `min` and `max`, both included: [10,
 * 3600, 10] accepts 10 and 3600 and refuses 5. `default` isn't filled in by the hub's checks, so a
 * request without the number is refused. `extraFields` comes last and can replace any of the
 * preset fields.
 */
const numberField = (
  key: string,
  label: string,
  value: number,
  [min, max, step]: [number, number, number],
  unit: string,
  extraFields: Partial<AutomationSetting> = {},
): AutomationSetting => ({
  key,
  label,
  type: 'number',
  default: value,
  min,
  max,
  step,
  unit,
  required: true,
  ...extraFields,
})
/**
 * Describes a time of day as text with two digits each for hours and minutes. The leading zero
 * matters for the time switch, which compares the start of a local time such as "07:00:00" with
 * this text: "07:00" matches and "7:00" wouldn't. The hub's own check only asks that the text
 * isn't empty.
 */
const timeField = (key: string, label: string, value: string): AutomationSetting => ({
  key,
  label,
  type: 'time',
  default: value,
  required: true,
})

/**
 * Shared by the wind, rain and sun automations, so a further type of shade added here gets all
 * three.
 */
const shadeTypes = ['cover', 'shade_tilt']
/**
 * Shared by the switch-off timer and the time switch, which need nothing but an output that can be
 * on or off.
 */
const switchableTypes = ['light', 'switch', 'fan']
/**
 * Used by both wind and rain protection. The key must stay `position`, because the shade handler
 * commands the output to `config.position`. Sun tracking defines its own field with the same key
 * and a default of 70.
 */
const safePosition = numberField('position', 'Safe position', 0, [0, 100, 5], '%', {
  description: '0 is open, 100 is closed',
})

/**
 * The `automationType` of an entry is more than a name: it is stored with each automation, selects
 * the handlers in `runAutomations.ts` and forms the prefix of the state values, as in
 * `switch_off_timer__scheduled_off_at`. The handlers also read settings by their keys, such as
 * `seconds`, `lux` or `above`, and bindings by role, so a rename here has to be made there as
 * well. Optional roles may be missing from a request: sun tracking is accepted with an `output`
 * alone, while heat demand is refused without a `heat_source`.
 */
export const automationTypes: AutomationType[] = [
  defineType(
    ['light'],
    'light_motion_switch',
    'motion_sensor_active',
    'Light Motion Switch',
    'Goes off when nobody is in the room, and on again when somebody comes in',
    ['output', 'trigger'],
    {
      externalRoles: ['trigger'],
      configSchema: [
        numberField('seconds', 'Off after', 120, [10, 3600, 10], 's', {
          description: 'So long after the last movement',
        }),
        {
          key: 'goes_on',
          label: 'Goes on by itself',
          type: 'boolean',
          default: true,
          description: 'Otherwise it only goes off',
        },
      ],
    },
  ),
  defineType(
    switchableTypes,
    'switch_off_timer',
    'timer',
    'Switch-Off Timer',
    'Goes off some time after it was switched on',
    ['output'],
    { configSchema: [numberField('seconds', 'Off after', 900, [10, 86400, 10], 's')] },
  ),
  defineType(
    switchableTypes,
    'time_switch',
    'schedule',
    'Time Switch',
    'Goes on and off at fixed times of the day',
    ['output'],
    { configSchema: [timeField('on', 'On at', '07:00'), timeField('off', 'Off at', '22:00')] },
  ),
  defineType(
    ['light'],
    'light_brightness_switch',
    'light_mode',
    'Light Brightness Switch',
    'Goes on when it gets dark, and off when it gets light',
    ['output', 'brightness'],
    {
      externalRoles: ['brightness'],
      configSchema: [numberField('lux', 'On below', 40, [1, 2000, 1], 'lx')],
    },
  ),
  defineType(
    ['light'],
    'light_external_switch',
    'toggle_on',
    'Light External Switch',
    'Follows a switch or a button of another device',
    ['output', 'trigger'],
    {
      externalRoles: ['trigger'],
      configSchema: [
        {
          key: 'mode',
          label: 'Behaviour',
          type: 'select',
          default: 'follow',
          options: ['follow', 'on_only', 'off_only'],
        },
      ],
    },
  ),
  defineType(
    ['sensor', 'power_meter', 'climate', 'thermostat'],
    'analog_threshold_alarm',
    'notifications_active',
    'Analog Threshold Alarm',
    'Tells everybody when a measured value is too high',
    ['trigger'],
    {
      configSchema: [
        numberField('above', 'Highest value', 25, [-50, 5000, 0.5], ''),
        { key: 'message', label: 'Message', type: 'text', description: 'What people are told' },
      ],
    },
  ),
  defineType(
    ['binary_sensor'],
    'binary_sensor_alarm',
    'sensors',
    'Sensor Alarm',
    'Raises an alarm when the sensor reports something while it is armed',
    ['trigger'],
  ),
  defineType(
    shadeTypes,
    'shade_wind_protection',
    'air',
    'Shade Wind Protection',
    'Brings the shade to safety when the wind is too strong',
    ['output', 'trigger'],
    {
      externalRoles: ['trigger'],
      configSchema: [numberField('above', 'Strongest wind', 40, [5, 120, 5], 'km/h'), safePosition],
    },
  ),
  defineType(
    shadeTypes,
    'shade_rain_protection',
    'water_drop',
    'Shade Rain Protection',
    'Brings the shade to safety when it rains',
    ['output', 'trigger'],
    {
      externalRoles: ['trigger'],
      configSchema: [
        numberField('above', 'Most rain of a day', 1, [0, 50, 0.5], 'mm'),
        safePosition,
      ],
    },
  ),
  defineType(
    shadeTypes,
    'shade_sun_tracking',
    'wb_sunny',
    'Shade Sun Tracking',
    'Gives shade while the sun is on the window',
    ['output'],
    {
      externalRoles: ['brightness'],
      optionalBindings: ['output_tilt', 'brightness'],
      configSchema: [
        numberField('above', 'Sunny above', 20000, [1000, 100000, 1000], 'lx'),
        numberField('position', 'Shading position', 70, [0, 100, 5], '%'),
      ],
    },
  ),
  defineType(
    ['switch'],
    'irrigation_controller',
    'water',
    'Irrigation Controller',
    'Waters one zone after the other',
    ['zone'],
    {
      externalRoles: ['zone', 'inhibit'],
      optionalBindings: ['inhibit'],
      configSchema: [
        timeField('start', 'Start', '05:30'),
        numberField('minutes', 'Duration of a zone', 15, [1, 120, 1], 'min'),
      ],
    },
  ),
  defineType(
    ['switch'],
    'heat_demand',
    'water_heater',
    'Heat Demand',
    'Runs a boiler or a pump while a room needs heat',
    ['output', 'heat_source'],
    {
      externalRoles: ['heat_source'],
      configSchema: [numberField('above', 'Needed above', 10, [1, 100, 1], '%')],
    },
  ),
  defineType(
    ['lock', 'strike_lock'],
    'lock_webhook_trigger',
    'webhook',
    'Lock Webhook Trigger',
    'Calls another service when the door is unlocked',
    ['trigger'],
    {
      configSchema: [
        { key: 'url', label: 'Address', type: 'text', required: true },
        {
          key: 'method',
          label: 'Method',
          type: 'select',
          default: 'POST',
          options: [
            { value: 'POST', label: 'POST' },
            { value: 'GET', label: 'GET' },
          ],
        },
      ],
    },
  ),
]
