import { groupRecords, UNASSIGNED } from '../model/records'
import type { Area, Room } from '../model/types'
import { deviceKind, type PickerDevice } from './valueSelection'

export type TreeRoom = Pick<Room, 'id' | 'roomName' | 'areaId'>
export type TreeArea = Pick<Area, 'id' | 'areaName'>

export type TreeRow =
  | { kind: 'area' | 'room'; key: string; name: string }
  | { kind: 'device'; key: string; device: PickerDevice }

export function matchesSearch(device: PickerDevice, search: string): boolean {
  const text = search.toLowerCase()
  return [device.deviceName, device.deviceType, deviceKind(device)].some((field) =>
    (field ?? '').toLowerCase().includes(text),
  )
}

/**
 * Returns one list with a row for each area, followed by a row for each of its rooms, followed by
 * the room's devices. Areas are sorted by name. Rooms come in the order in which `devices` first
 * mentions them. Devices without a room or area come last.
 */
export function deviceTree(
  devices: readonly PickerDevice[],
  rooms: readonly TreeRoom[],
  areas: readonly TreeArea[],
): TreeRow[] {
  const roomsById = new Map(rooms.map((room) => [room.id, room]))
  const areasById = new Map(areas.map((area) => [area.id, area]))
  const areaIdOf = ({ roomId }: PickerDevice) => roomsById.get(roomId ?? '')?.areaId
  const groups = [...groupRecords(devices, areaIdOf)]

  const rank = (areaId: string) => (areasById.has(areaId) ? 0 : areaId === UNASSIGNED ? 2 : 1)
  const nameOf = (areaId: string) => areasById.get(areaId)?.areaName ?? ''
  groups.sort(([a], [b]) => rank(a) - rank(b) || nameOf(a).localeCompare(nameOf(b)))

  return groups.flatMap(([areaId, areaDevices]) => {
    const rows: TreeRow[] = []
    if (areasById.has(areaId))
      rows.push({ kind: 'area', key: `area ${areaId}`, name: nameOf(areaId) })
    const byRoom = [...groupRecords(areaDevices, ({ roomId }) => roomsById.get(roomId ?? '')?.id)]
    byRoom.sort(([a], [b]) => Number(a === UNASSIGNED) - Number(b === UNASSIGNED))
    for (const [roomId, roomDevices] of byRoom) {
      const name = roomsById.get(roomId)?.roomName ?? 'No Room'
      rows.push({ kind: 'room', key: `room ${roomId}`, name })
      for (const device of roomDevices) {
        rows.push({ kind: 'device', key: `device ${device.deviceId}`, device })
      }
    }
    return rows
  })
}
