/*
 * Decides how a device of the home appears on the Matter bridge. The table of types is expanded
 * once, when the module loads, into bridgeDeviceTypes with default mappings from value keys to
 * Matter clusters and attributes. For a device, matterTypeFor picks a type, and mappingsFor then
 * narrows the defaults of that type to the values that the device has.
 */
import type {
  BridgeDeviceType,
  ValueMapping,
} from '@/integrations/matter-bridge/devices/bridgeDevices'
import { matterAttributes } from '../../home/deviceClasses'
import type { SentDevice } from '../../home/home'

/**
 * The value keys are those that a type can use, not those that a device must have.
 */
const types: [type: string, label: string, category: string, ...valueKeys: string[]][] = [
  ['OnOffLight', 'On/Off Light', 'Lighting', 'on_off'],
  ['DimmableLight', 'Dimmable Light', 'Lighting', 'on_off', 'brightness'],
  [
    'ColorTemperatureLight',
    'Color Temperature Light',
    'Lighting',
    'on_off',
    'brightness',
    'color_temp',
  ],
  ['OnOffPlugInUnit', 'Plug-in Unit', 'Power', 'on_off'],
  ['WindowCovering', 'Window Covering', 'Shading', 'position', 'tilt'],
  ['Thermostat', 'Thermostat', 'Climate', 'current_temperature', 'target_temperature'],
  ['TemperatureSensor', 'Temperature Sensor', 'Sensors', 'temperature'],
  ['HumiditySensor', 'Humidity Sensor', 'Sensors', 'humidity'],
  ['OccupancySensor', 'Occupancy Sensor', 'Sensors', 'occupancy'],
]
/**
 * Also matches target_temperature, which is excluded below because it can be set. It doesn't match
 * color_temp.
 */
const measuredKeys = /temperature$|humidity|occupancy/

/** The Matter device types that a device can have on the bridge. */
export const bridgeDeviceTypes: BridgeDeviceType[] = types.map(
  ([type, label, category, ...valueKeys]) => ({
    type,
    label,
    category,
    defaultMappings: valueKeys.map((valueKey) => {
      // Each key in the table needs an entry in matterAttributes, or loading this module fails
      // here.
      const [matterClusterId, matterAttributeId] = matterAttributes[valueKey]!
      const isMeasured = measuredKeys.test(valueKey) && valueKey !== 'target_temperature'
      const direction = isMeasured ? 'to_matter' : 'bidirectional'
      return { valueKey, matterClusterId, matterAttributeId, direction }
    }),
  }),
)

/**
 * Lights and binary sensors are missing because matterTypeFor decides them by their values.
 */
const typeByClass: Record<string, string> = {
  switch: 'OnOffPlugInUnit',
  cover: 'WindowCovering',
  shade_tilt: 'WindowCovering',
  climate: 'Thermostat',
  thermostat: 'Thermostat',
  sensor: 'TemperatureSensor',
}

/**
 * Returns the Matter type that suits a device best, or undefined if the bridge can't share it.
 * Locks and alarms are never shared.
 */
export function matterTypeFor({ deviceType, values }: SentDevice): string | undefined {
  const has = (key: string) => values.some(({ valueKey }) => valueKey === key)
  if (deviceType === 'binary_sensor') return has('occupancy') ? 'OccupancySensor' : undefined
  if (deviceType !== 'light') return typeByClass[deviceType ?? '']
  // Goes from the richest type to the plainest: a light with both color_temp and brightness has to
  // become a ColorTemperatureLight.
  if (has('color_temp')) return 'ColorTemperatureLight'
  return has('brightness') ? 'DimmableLight' : 'OnOffLight'
}

/**
 * A cover with a position but no tilt gets one mapping as a WindowCovering. An unknown type gives
 * an empty list.
 */
export const mappingsFor = (type: string, { values }: SentDevice): ValueMapping[] =>
  (bridgeDeviceTypes.find((item) => item.type === type)?.defaultMappings ?? []).flatMap(
    (mapping) => {
      const value = values.find(({ valueKey }) => valueKey === mapping.valueKey)
      return value ? [{ ...mapping, valueId: value.id, transformerConfig: null }] : []
    },
  )
