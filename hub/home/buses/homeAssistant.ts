/*
 * Creates the Home Assistant entities for the devices of the home and links the device values to
 * them. A device of a controllable type becomes one entity whose state is its first value, and
 * other devices become one sensor per value. The links are set on the values that are passed in,
 * so `createEntities` changes its input besides returning the entities. A fixed set of unrelated
 * entities is added at the end.
 */
import type { HaEntity } from '@/devices/editor/references/datapoints'
import type { SentDevice, SentRoom, SentValue } from '../home'
import { setLink } from './links'

/**
 * Device types that are also used as the domain of the entity. Any other type is treated as a
 * sensor.
 */
const domains = ['light', 'switch', 'cover', 'climate', 'fan', 'vacuum', 'lock']

/**
 * The domain is the part before the dot, such as `light` in `light.workbench`. Extra fields
 * replace the defaults as a whole, so whoever passes `attributes` has to repeat the friendly name.
 */
const entity = (
  entityId: string,
  friendlyName: string | undefined,
  state: unknown,
  extraFields: Partial<HaEntity> = {},
): HaEntity => ({
  id: `entity-${entityId}`,
  entityId,
  domain: entityId.split('.')[0]!,
  friendlyName,
  state: String(state),
  attributes: { friendly_name: friendlyName },
  ...extraFields,
})

/** Entities of the Home Assistant server that belong to no device of this home. */
const otherEntities = [
  entity('sensor.compressor_power', 'Compressor Power', 0, {
    haAreaName: 'Workshop',
    attributes: {
      friendly_name: 'Compressor Power',
      unit_of_measurement: 'W',
      state_class: 'measurement',
    },
  }),
  entity('sensor.compressor_pressure', 'Compressor Pressure', 8.2, { haAreaName: 'Workshop' }),
  entity('switch.compressor', 'Compressor', 'off', { haAreaName: 'Workshop' }),
  entity('switch.dust_extraction', 'Dust Extraction', 'off', { haAreaName: 'Workshop' }),
  entity('light.workbench', 'Workbench Light', 'on', {
    haAreaName: 'Workshop',
    attributes: { friendly_name: 'Workbench Light', brightness: 204, color_mode: 'brightness' },
  }),
  entity('binary_sensor.workshop_door', 'Workshop Door', 'off', { haAreaName: 'Workshop' }),
  entity('input_boolean.guests', 'Guests Are Here', 'off'),
  entity('sensor.next_collection', 'Next Waste Collection', 'Paper and cardboard, Thursday'),
  entity('sun.sun', undefined, 'above_horizon'),
]

/**
 * Creates the entities of the devices: one for each device that can be controlled, and one for each
 * value of a device that only measures.
 */
export function createEntities(devices: SentDevice[], rooms: SentRoom[]): HaEntity[] {
  const deviceEntities = devices.flatMap((device) => {
    // Entity ids use underscores, so an id like 'desk-lamp' becomes 'desk_lamp'.
    const name = device.id.replaceAll('-', '_')
    const haAreaName = rooms.find(({ id }) => id === device.roomId)?.roomName
    const domain = device.deviceType ?? ''
    const [first] = device.values
    // A device without values also takes this branch and yields no entity.
    if (!domains.includes(domain) || !first) {
      return device.values.map((value) => {
        const entityId = `sensor.${name}_${value.valueKey}`
        const title = `${device.deviceName} ${value.name}`
        const newEntity = entity(entityId, title, value.currentValue, { haAreaName })
        linkToEntity(value, newEntity, 'state')
        return newEntity
      })
    }
    // The first value is left out of the attributes below, because it is already the state.
    const values = device.values.map(({ valueKey, currentValue }) => [valueKey, currentValue])
    const newEntity = entity(`${domain}.${name}`, device.deviceName, stateOf(first), {
      haAreaName,
      attributes: { friendly_name: device.deviceName, ...Object.fromEntries(values.slice(1)) },
    })
    // The order of a device's values matters: the first is linked to the state, and the others to
    // the attribute named after their key.
    for (const value of device.values)
      linkToEntity(value, newEntity, value === first ? 'state' : value.valueKey)
    return [newEntity]
  })
  return [...deviceEntities, ...otherEntities]
}

/**
 * Booleans become 'on' or 'off', and other values are turned into text by `entity`.
 */
const stateOf = ({ currentValue }: SentValue) =>
  typeof currentValue === 'boolean' ? (currentValue ? 'on' : 'off') : currentValue

export function linkToEntity(
  value: SentValue,
  { id, entityId, domain }: HaEntity,
  haField: string,
) {
  const link = { propertyType: 'homeassistant', haEntityId: id, entityId } as const
  const entityFields = { entityId, domain }
  setLink(value, 'status', { ...link, transformerConfig: { ...entityFields, haField } })
  // Only an explicit false makes a value read-only. If the field is not set, the value gets a
  // control link as well.
  if (value.modeSettable === false) return
  const transformerConfig = { ...entityFields, haDomain: domain, haService: 'turn_on' }
  setLink(value, 'control', { ...link, transformerConfig })
}
