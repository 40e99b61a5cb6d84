/*
 * Works out which values, settings and links each device class has, from the devices that the home
 * contains. `classPlans` makes one plan per class, and the other functions take such a plan
 * together with the settings of a device. `valuesFor` is the common step: it picks the values that
 * the settings leave switched on, for new devices, for changed devices and for the description of
 * a class. `mappingsOf` then derives the KNX and Matter links of each value.
 * `updateOptionalValues` changes the device it is given and expects the new settings to be stored
 * in it already.
 */
import type {
  FullDeviceClass,
  IntegrationMapping,
  SettingDefinition,
  Settings,
} from '@/devices/editor/deviceClasses'
import { withoutLinks } from './buses/links'
import type { SentDevice, SentValue } from './home'
import { withValues } from './valueBuilders'

/*
 * The device classes of the hub. Their values are collected from the devices of the home. A value
 * that all devices of a class have is always part of the class. Any other value is optional and has
 * a setting that switches it on.
 */

export interface ClassPlan {
  /**
   * `Required` makes each picked field mandatory, even where `FullDeviceClass` leaves it optional,
   * so `describeClass` can spread this part without filling gaps.
   */
  deviceClass: Required<
    Pick<FullDeviceClass, 'classId' | 'name' | 'category' | 'icon' | 'description'>
  > & { integrationTypes: string[] }
  /**
   * One sample per value key, required and optional ones together. The samples are taken from real
   * devices and still have the id and current value of their device, which `freshValues` replaces.
   */
  values: SentValue[]
  /** The setting that switches on each optional value, by value key: `has_tilt` for `tilt`. */
  optional: Map<string, string>
  /**
   * The switches for optional values come first, then the settings that the class has of its own.
   */
  settings: SettingDefinition[]
  /**
   * Each `has_` switch is true here, so a device without settings of its own gets all optional
   * values.
   */
  defaults: Settings
}

/**
 * All four parts are strings, so the compiler does not notice when two of them are swapped.
 */
type ClassInfo = [name: string, category: string, icon: string, description: string]

/**
 * The keys are compared with `deviceType`. A device whose type has no entry here is in no plan,
 * while an entry without devices still gives a plan, with an empty list of values. The plans keep
 * the order of these entries.
 */
const classInfos: Record<string, ClassInfo> = {
  light: ['Light', 'Lighting', 'lightbulb', 'A lamp or a group of lamps'],
  switch: ['Switched Socket', 'Power', 'power', 'Anything that is on or off'],
  cover: ['Shutter or Curtain', 'Shading', 'roller_shades', 'Moves up and down'],
  shade_tilt: ['Blinds with Slats', 'Shading', 'blinds', 'Moves up and down and turns its slats'],
  climate: ['Heating or Air Conditioner', 'Climate', 'thermostat', 'Keeps a room at a temperature'],
  thermostat: ['Radiator Thermostat', 'Climate', 'thermostat', 'Opens the valve of a radiator'],
  heat_pump: ['Heat Pump', 'Climate', 'heat_pump', 'Heats the whole house'],
  fan: ['Fan', 'Climate', 'mode_fan', 'Moves air at several speeds'],
  sensor: ['Sensor', 'Sensors', 'sensors', 'Measures'],
  binary_sensor: ['Contact or Detector', 'Sensors', 'sensors', 'Notices one thing'],
  power_meter: ['Electricity Meter', 'Meters', 'electric_meter', 'Counts what is used'],
  water_meter: ['Water Meter', 'Meters', 'water_drop', 'Counts what flows'],
  lock: ['Door Lock', 'Access', 'lock', 'Locks and unlocks a door'],
  strike_lock: ['Door Opener', 'Access', 'door_open', 'Opens for a moment'],
  doorbell: ['Doorbell', 'Access', 'doorbell', 'Tells when somebody rings'],
  alarm: ['Alarm System', 'Access', 'shield', 'Watches over the house'],
  camera: ['Camera', 'Access', 'videocam', 'Shows and notices'],
  button: ['Button', 'Controls', 'radio_button_checked', 'Starts what it is bound to'],
  touch_panel: ['Touch Panel', 'Controls', 'tablet', 'A tablet on the wall'],
  media_player: ['Media Player', 'Media', 'speaker', 'Plays music and films'],
  vacuum: ['Robot Vacuum', 'Household', 'vacuum', 'Cleans by itself'],
}

const defaultIntegrations = ['knx', 'matter', 'zigbee', 'zwave', 'homeassistant']
/**
 * An entry replaces the default list and does not add to it, so a camera offers `cameras` alone.
 */
const integrationsOf: Record<string, string[]> = {
  camera: ['cameras'],
  media_player: ['media_player'],
}

/**
 * The type is a plain number, so the description has to tell the user that seconds are meant.
 */
const secondsSetting = (
  settingKey: string,
  label: string,
  description: string,
): SettingDefinition => ({
  settingKey,
  label,
  description,
  settingType: 'number',
})

/**
 * Both kinds of cover share this one object, so a change here reaches both, and nothing may modify
 * it at run time. With the default `stay`, the condition for showing `wind_sensor` does not hold;
 * it does once the cover is to move up or down.
 */
const coverSettings = {
  settings: [
    secondsSetting('travel_seconds', 'Travel Time', 'Seconds from open to closed'),
    {
      settingKey: 'in_wind',
      label: 'In Strong Wind',
      settingType: 'select',
      options: [
        { value: 'stay', label: 'Stays where it is' },
        { value: 'up', label: 'Moves up' },
        { value: 'down', label: 'Moves down' },
      ],
    },
    {
      settingKey: 'wind_sensor',
      label: 'Wind Sensor',
      settingType: 'value_picker',
      visibleWhen: { settingKey: 'in_wind', operator: '!=', value: 'stay' },
    },
    { settingKey: 'reversed', label: 'Motor Turns the Other Way', settingType: 'boolean' },
  ],
  defaults: { travel_seconds: 40, in_wind: 'stay', wind_sensor: null, reversed: false },
}

/**
 * Settings that do not depend on values. Each has a default, and a false one such as `reversed`
 * removes no value, because `valuesFor` looks only at the settings named in `optional`.
 */
const extraSettings: Record<string, Pick<ClassPlan, 'settings' | 'defaults'>> = {
  light: {
    settings: [
      {
        settingKey: 'switches_on',
        label: 'Switches On',
        settingType: 'select',
        options: [
          { value: 'last', label: 'As it was last' },
          { value: 'full', label: 'At full brightness' },
          { value: 'level', label: 'At a fixed brightness' },
        ],
      },
      {
        settingKey: 'switch_on_level',
        label: 'Fixed Brightness',
        description: 'Percent',
        settingType: 'number',
        visibleWhen: { settingKey: 'switches_on', operator: '==', value: 'level' },
      },
      secondsSetting('fade_seconds', 'Fades For', 'Seconds from off to on'),
      { settingKey: 'circuit', label: 'Circuit', description: 'Where the fuse box names it' },
    ],
    defaults: { switches_on: 'last', switch_on_level: 60, fade_seconds: 1, circuit: '' },
  },
  cover: coverSettings,
  shade_tilt: coverSettings,
}

/** True for a value that belongs to the device itself, not to one of its automations. */
export const isOfClass = ({ valueKey }: SentValue) => !valueKey.includes('__')

/**
 * If one lamp has `on_off` and `brightness` and another only `on_off`, the plan for `light`
 * contains both values, lists `brightness` as optional and adds the setting `has_brightness` with
 * the default true. The result depends on the devices passed in, so a plan can change when devices
 * are added or removed.
 */
export function classPlans(devices: SentDevice[]): ClassPlan[] {
  return Object.entries(classInfos).map(([classId, [name, category, icon, description]]) => {
    const classDevices = devices.filter(({ deviceType }) => deviceType === classId)
    // The map removes duplicate keys. A key keeps the place where it was first seen, but the
    // sample comes from the last device that has it.
    const values = [
      ...new Map(
        classDevices.flatMap((device) =>
          device.values.filter(isOfClass).map((value) => [value.valueKey, value] as const),
        ),
      ).values(),
    ]
    // A value is optional as soon as one device of the class lacks it. A class with a single
    // device therefore has no optional values.
    const optionalValues = values.filter(({ valueKey }) =>
      classDevices.some((device) => !device.values.some((value) => value.valueKey === valueKey)),
    )
    // Most classes have no entry, and the empty defaults let the spreads below work for them too.
    const { settings = [], defaults = {} } = extraSettings[classId] ?? {}
    return {
      deviceClass: {
        classId,
        name,
        category,
        icon,
        description,
        integrationTypes: integrationsOf[classId] ?? defaultIntegrations,
      },
      values,
      optional: new Map(optionalValues.map(({ valueKey }) => [valueKey, `has_${valueKey}`])),
      settings: [
        ...optionalValues.map(({ valueKey, name: label }) => ({
          settingKey: `has_${valueKey}`,
          label,
          settingType: 'boolean',
        })),
        ...settings,
      ],
      defaults: {
        ...Object.fromEntries(optionalValues.map(({ valueKey }) => [`has_${valueKey}`, true])),
        ...defaults,
      },
    }
  })
}

/** Returns the settings that match the values of an existing device. */
export const settingsOf = (
  { values }: SentDevice,
  { optional, defaults }: ClassPlan,
): Settings => ({
  ...defaults,
  ...Object.fromEntries(
    [...optional].map(([key, setting]) => [
      setting,
      values.some(({ valueKey }) => valueKey === key),
    ]),
  ),
})

/**
 * Returns the values that a device with these settings has. Missing settings have their default.
 */
function valuesFor({ values, optional, defaults }: ClassPlan, settings: Settings) {
  // Stored settings come last and win, so the defaults only fill the gaps.
  const all = { ...defaults, ...settings }
  // Only a strict `false` removes a value. With `has_tilt: false`, `tilt` goes; a required value
  // has no entry in `optional`, finds no setting and stays.
  return values.filter(({ valueKey }) => all[optional.get(valueKey) ?? ''] !== false)
}

/** Returns the values of a new or reset device, which are still empty and linked to nothing. */
export const freshValues = (device: SentDevice, plan: ClassPlan): SentValue[] =>
  withValues(
    { ...device, values: [] },
    valuesFor(plan, device.settings ?? {}).map((value) => ({
      ...withoutLinks(value),
      id: `${device.id}.${value.valueKey}`,
      deviceId: device.id,
      currentValue: null,
    })),
  ).values

/**
 * Adds and removes the optional values of a device after its settings have changed. All other
 * values stay as they are.
 */
export function updateOptionalValues(
  device: SentDevice,
  plan: ClassPlan,
  previousSettings: Settings,
) {
  // These keys tell values that were just switched off from values that the plan never supplied,
  // such as those of automations.
  const previousKeys = new Set(valuesFor(plan, previousSettings).map(({ valueKey }) => valueKey))
  // Reads `device.settings`, so the caller has to store the new settings first and pass the old
  // ones separately.
  const newValues = freshValues(device, plan)
  const newKeys = new Set(newValues.map(({ valueKey }) => valueKey))
  // If the keys change from `on_off` and `brightness` to `on_off` alone, `brightness` is dropped.
  // A key containing `__` is in neither set and stays.
  const keptValues = device.values.filter(
    ({ valueKey }) => newKeys.has(valueKey) || !previousKeys.has(valueKey),
  )
  const keptKeys = new Set(keptValues.map(({ valueKey }) => valueKey))
  // Kept values are the same objects as before, with their links and current values. Without the
  // filter, each would get an empty twin with the same key.
  device.values = [...keptValues, ...newValues.filter(({ valueKey }) => !keptKeys.has(valueKey))]
}

/**
 * `settings` decides which values and links are listed. The setting definitions and defaults are
 * returned in full, so a value that is switched off can be switched on again.
 */
export function describeClass(plan: ClassPlan, settings: Settings): FullDeviceClass {
  const values = valuesFor(plan, settings)
  // The fields are copied one by one, which keeps the id and current value of the sample device
  // out of the description.
  return {
    ...plan.deviceClass,
    values: values.map((value) => ({
      valueKey: value.valueKey,
      name: value.name,
      valueType: value.valueType,
      unit: value.unit,
      decimalPlaces: value.decimalPlaces,
      modeSettable: value.modeSettable,
      enum_options: value.enum_options,
    })),
    settings: plan.settings,
    defaultSettings: plan.defaults,
    mappings: values.flatMap(mappingsOf),
  }
}

/**
 * Looked up first, for values whose unit or type would not lead to the right KNX datapoint type. A
 * colour, for example, is text and would otherwise end up with the type for strings.
 */
const dptByKey: Record<string, string> = {
  tilt: '5.001',
  dim_step: '3.007',
  color: '232.600',
  co2: '9.008',
}
/**
 * Looked up second, when the key has no entry of its own: power in W gets 14.056 whatever its key
 * is.
 */
const dptByUnit: Record<string, string> = {
  '%': '5.001',
  '°C': '9.001',
  K: '7.600',
  W: '14.056',
  kWh: '13.013',
  lx: '9.004',
}
/**
 * Looked up last. If this finds nothing either, `mappingsOf` falls back to 9.001.
 */
const dptByType: Record<string, string> = { boolean: '1.001', enum: '20.102', string: '16.001' }

/** The Matter cluster and attribute that hold a value, by value key. */
export const matterAttributes: Record<string, [cluster: number, attribute: number]> = {
  on_off: [6, 0],
  brightness: [8, 0],
  color_temp: [768, 7],
  color: [768, 3],
  position: [258, 14],
  tilt: [258, 15],
  temperature: [1026, 0],
  current_temperature: [513, 0],
  target_temperature: [513, 18],
  humidity: [1029, 0],
  occupancy: [1030, 0],
}

/**
 * Returns the links that a value needs: one to read it and, if it can be set, one to set it. A
 * colour temperature also needs a link for its range.
 */
export function mappingsOf({
  valueKey,
  valueType,
  unit,
  modeSettable,
}: SentValue): IntegrationMapping[] {
  // A key without a Matter attribute leaves both numbers undefined, and the link is still created
  // for KNX.
  const [matterClusterId, matterAttributeId] = matterAttributes[valueKey] ?? []
  // The role tells the links of one value apart on KNX, as in `brightness_control` and
  // `brightness_status`. The Matter fields are the same in all of them.
  const link = (referenceType: IntegrationMapping['referenceType'], role: string) => ({
    valueKey,
    referenceType,
    knxDpt: dptByKey[valueKey] ?? dptByUnit[unit ?? ''] ?? dptByType[valueType ?? ''] ?? '9.001',
    knxRole: `${valueKey}_${role}`,
    matterRole: valueKey,
    matterClusterId,
    matterAttributeId,
  })
  // Only an explicit `false` makes a value read-only; an undefined `modeSettable` still gives a
  // control link. A settable `color_temp` gets three links, the last with the role
  // `color_temp_range`.
  return [
    ...(modeSettable === false ? [] : [link('control', 'control')]),
    link('status', 'status'),
    ...(valueKey === 'color_temp' ? [link('attribute', 'range')] : []),
  ]
}
