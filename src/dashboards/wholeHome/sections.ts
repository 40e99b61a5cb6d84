import type { Area, Device, Room } from '@/devices/model/types'
import { indexById } from '@/devices/model/records'

export interface AreaSection {
  key: string
  /** Undefined for rooms without an area, or whose area was deleted. */
  area?: Area
  rooms: Room[]
}

const compareAreas = (one?: Area, other?: Area) =>
  Number(!one) - Number(!other) || (one?.sortOrder ?? 0) - (other?.sortOrder ?? 0)

/** Groups rooms by area, in the order of the areas. Rooms without an area come last. */
export function areaSections(areas: readonly Area[], rooms: readonly Room[]): AreaSection[] {
  const groups = new Map<string, AreaSection>()
  for (const area of areas) groups.set(area.id, { key: area.id, area, rooms: [] })
  groups.set('', { key: '', rooms: [] })
  for (const room of rooms) {
    const key = room.areaId ?? ''
    const group = groups.get(key) ?? { key, rooms: [] }
    groups.set(key, group)
    group.rooms.push(room)
  }
  return [...groups.values()]
    .filter((group) => group.rooms.length > 0)
    .toSorted((one, other) => compareAreas(one.area, other.area))
}

const sectionTypes = {
  light: { label: 'deviceTypeLights', icon: 'lightbulb' },
  switch: { label: 'deviceTypeSwitches', icon: 'power_settings_new' },
  thermostat: { label: 'deviceTypeThermostats', icon: 'thermostat' },
  cover: { label: 'deviceTypeCovers', icon: 'blinds' },
  lock: { label: 'deviceTypeLocks', icon: 'lock' },
  camera: { label: 'deviceTypeSensors', icon: 'videocam' },
  sensor: { label: 'deviceTypeSensors', icon: 'sensors' },
  other: { label: 'deviceTypeOther', icon: 'device_hub' },
} as const
type SectionType = keyof typeof sectionTypes

const order = Object.keys(sectionTypes)
const sectionTypeOf = (type: string): SectionType =>
  Object.hasOwn(sectionTypes, type) ? (type as SectionType) : 'other'

export function areaFinder(areas: readonly Area[], rooms: readonly Room[]) {
  const roomsById = indexById(rooms)
  const areasById = indexById(areas)
  return (device: Device) => areasById.get(roomsById.get(device.roomId ?? '')?.areaId ?? '')
}

/**
 * Groups devices by type, and sorts each group by area. Devices of the type `camera` are left out,
 * because they have a section of their own.
 */
export function typeSections(
  devices: readonly Device[],
  areaOf: (device: Device) => Area | undefined,
) {
  const groups = new Map<string, Device[]>()
  for (const device of devices) {
    if (device.deviceType === 'camera') continue
    const type = device.deviceType?.toLowerCase() || 'other'
    groups.set(type, [...(groups.get(type) ?? []), device])
  }
  return [...groups]
    .map(([type, list]) => ({
      key: type,
      ...sectionTypes[sectionTypeOf(type)],
      place: order.indexOf(sectionTypeOf(type)),
      devices: list.toSorted((one, other) => compareAreas(areaOf(one), areaOf(other))),
    }))
    .toSorted((one, other) => one.place - other.place)
}
