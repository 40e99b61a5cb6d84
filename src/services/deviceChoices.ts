/*
 * Builds the devices that can be picked for a zone, each with the name of its room, and then
 * narrows such a list by a search text.
 */
import type { Device, Room } from '@/devices/model/types'

export interface DeviceChoice {
  id: string
  name: string
  room: string
}

type Candidate = Pick<Device, 'id' | 'deviceName' | 'deviceControl' | 'roomId'>

/**
 * Returns the devices that can still be added to a zone. If `deviceControl` is given, it returns
 * only devices of that kind.
 */
export function deviceChoices(
  devices: readonly Candidate[],
  rooms: readonly Pick<Room, 'id' | 'roomName'>[],
  members: readonly { deviceId: string }[],
  deviceControl?: string,
): DeviceChoice[] {
  const memberIds = new Set(members.map(({ deviceId }) => deviceId))
  const roomNames = new Map(rooms.map(({ id, roomName }) => [id, roomName]))
  // A device whose room isn't in `rooms` still becomes a choice, with an empty room name.
  return devices
    .filter((device) => !memberIds.has(device.id))
    .filter((device) => !deviceControl || device.deviceControl === deviceControl)
    .map(({ id, deviceName, roomId }) => ({
      id,
      name: deviceName,
      room: roomNames.get(roomId ?? '') ?? '',
    }))
}

export function searchChoices<T extends DeviceChoice>(choices: T[], search: string): T[] {
  // A blank search becomes an empty text, which every string includes, so all choices stay.
  const text = search.trim().toLowerCase()
  return choices.filter(({ name, room }) =>
    [name, room].some((part) => part.toLowerCase().includes(text)),
  )
}
