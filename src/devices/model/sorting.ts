/*
 * Puts devices, rooms and areas in order by comparing lists of sort numbers, from the outermost
 * group to the record itself. Each sort function wraps its records in entries, which `sorted`
 * compares and unwraps again, so the caller's array stays as it was. The order of device types is
 * separate and comes from a fixed list.
 */
import { indexById } from './records'
import type { Area, Device, Room } from './types'

/**
 * The position in this list is the rank. Entries must be in lower case, because
 * `compareDeviceTypes` converts a type before looking it up.
 */
export const deviceTypeOrder = [
  'light',
  'switch',
  'sensor',
  'cover',
  'thermostat',
  'camera',
  'lock',
  'fan',
  'outlet',
  'climate',
  'binary_sensor',
  'media_player',
  'alarm',
]

/** The sort order of records without an area, room or order of their own: they come last. */
const LAST = 999_999

interface SortEntry<T> {
  item: T
  /**
   * Entries that are sorted together need equally long lists. For example, 1, undefined, 0 follows
   * 1, 3, 0, because the missing order counts as 999,999.
   */
  orders: (number | null | undefined)[]
  name: string | null | undefined
}

/** Sorts by the first of the `orders` that differs, then by name. */
function sorted<T>(entries: SortEntry<T>[]): T[] {
  return entries
    .sort((a, b) => {
      for (let level = 0; level < a.orders.length; level++) {
        const difference = (a.orders[level] ?? LAST) - (b.orders[level] ?? LAST)
        if (difference) return difference
      }
      return (a.name ?? '').localeCompare(b.name ?? '')
    })
    .map(({ item }) => item)
}

const lookUp = <T>(records: Map<string, T>, id: string | null | undefined) =>
  id ? records.get(id) : undefined

export function sortDevices(
  devices: readonly Device[],
  rooms: readonly Room[],
  areas: readonly Area[],
): Device[] {
  const roomsById = indexById(rooms)
  const areasById = indexById(areas)
  return sorted(
    devices.map((device) => {
      const room = lookUp(roomsById, device.roomId)
      const area = lookUp(areasById, room?.areaId)
      return {
        item: device,
        orders: [area?.sortOrder, room?.sortOrder, device.sortOrder],
        name: device.deviceName,
      }
    }),
  )
}

export function sortRooms(rooms: readonly Room[], areas: readonly Area[]): Room[] {
  const areasById = indexById(areas)
  return sorted(
    rooms.map((room) => ({
      item: room,
      orders: [lookUp(areasById, room.areaId)?.sortOrder, room.sortOrder],
      name: room.roomName,
    })),
  )
}

export function sortAreas(areas: readonly Area[]): Area[] {
  return sorted(
    areas.map((area) => ({ item: area, orders: [area.sortOrder], name: area.areaName })),
  )
}

/** Devices without a type are grouped under `no-type`, which follows every other type. */
export function compareDeviceTypes(a: string, b: string): number {
  const placeA = deviceTypeOrder.indexOf(a.toLowerCase())
  const placeB = deviceTypeOrder.indexOf(b.toLowerCase())
  if (placeA >= 0 && placeB >= 0) return placeA - placeB
  if (placeA >= 0) return -1
  if (placeB >= 0) return 1
  // This must precede the `no-type` checks, or two equal `no-type` entries would each claim to
  // follow the other.
  if (a === b) return 0
  if (a === 'no-type') return 1
  if (b === 'no-type') return -1
  return a.localeCompare(b)
}
