import { sortedByOrder, roomIdOf } from '@/devices/list/grouping'
import type { Device, Room } from '@/devices/model/types'

/**
 * The new place of a device, a room or an area. Only devices have a `roomId`. A field that doesn't
 * change is left out.
 */
export interface Place {
  roomId?: string | null
  sortOrder?: number
}

export type Places = Map<string, Place>

/**
 * Returns what changes when a device is dropped into a room: the device's room, and the sort orders
 * in the rooms that the device leaves and enters. `roomId` is null if the device is dropped among
 * the devices without a room. `position` is the device's new place among the visible devices,
 * because a search may hide some. If the device stays in its room, the hidden devices keep their
 * places.
 */
export function placesAfterDrop(
  devices: readonly Device[],
  device: Device,
  roomId: string | null,
  position: number,
  rooms: ReadonlyMap<string, Room>,
  visibleDevices = devices,
): Places {
  const oldRoomId = roomIdOf(device, rooms)
  const devicesIn = (id: string | null) =>
    sortedByOrder(devices).filter((other) => roomIdOf(other, rooms) === id)
  const isOther = ({ id }: Device) => id !== device.id
  const visibleIds = new Set([device, ...visibleDevices].map(({ id }) => id))

  const roomDevices = devicesIn(roomId)
  const otherVisibleDevices = roomDevices.filter(
    (other) => isOther(other) && visibleIds.has(other.id),
  )
  const nextDevice = otherVisibleDevices[position]
  const visibleAfterDrop = otherVisibleDevices.toSpliced(position, 0, device)
  const devicesAfterDrop =
    roomId === oldRoomId
      ? roomDevices.map((other) => (visibleIds.has(other.id) ? visibleAfterDrop.shift()! : other))
      : roomDevices.toSpliced(
          nextDevice ? roomDevices.indexOf(nextDevice) : roomDevices.length,
          0,
          device,
        )

  const places: Places = new Map()
  if (roomId !== oldRoomId) places.set(device.id, { roomId })
  for (const list of roomId === oldRoomId
    ? [devicesAfterDrop]
    : [devicesIn(oldRoomId).filter(isOther), devicesAfterDrop]) {
    list.forEach(({ id, sortOrder }, index) => {
      if ((sortOrder || 0) !== index) places.set(id, { ...places.get(id), sortOrder: index })
    })
  }
  return places
}

/** Returns new sort orders for these records: 0 for the first, 1 for the second, and so on. */
export const placesInOrder = (records: readonly { id: string }[]): Places =>
  new Map(records.map(({ id }, sortOrder) => [id, { sortOrder }]))

export const withPlaces = <T extends { id: string }>(
  records: readonly T[],
  places: ReadonlyMap<string, Place>,
): readonly T[] =>
  places.size > 0 ? records.map((record) => ({ ...record, ...places.get(record.id) })) : records

export const moveItem = <T>(items: readonly T[], { from, to }: { from: number; to: number }): T[] =>
  items.toSpliced(from, 1).toSpliced(to, 0, items[from]!)
