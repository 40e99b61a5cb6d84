/*
 * Builds a tree of areas, rooms and devices for display, and narrows it by a search text. The tree
 * is built in one pass over the devices, so rooms and areas without devices don't appear in it.
 * Sorting and counting follow once all the groups are filled. A search returns a new tree and
 * leaves the one it was given unchanged.
 */
import type { Area, Device, Room } from '@/devices/model/types'

export interface DeviceEntry {
  id: string
  deviceName: string
}

export interface RoomGroup {
  roomId: string
  roomName: string
  devices: DeviceEntry[]
}

export interface AreaGroup {
  areaId: string
  areaName: string
  icon?: string | null
  rooms: RoomGroup[]
  totalDevices: number
}

/**
 * These keys stand in for a missing id, and the sorting below recognizes the last groups by them,
 * not by the shown name.
 */
const NO_AREA = '__unassigned__'
const NO_ROOM = '__unassigned_room__'
const UNASSIGNED = 'Unassigned'

/** Groups the home's devices by area and room. Devices without an area or room come last. */
export function deviceTree(
  devices: readonly Device[],
  rooms: readonly Room[],
  areas: readonly Area[],
): AreaGroup[] {
  const roomsById = new Map(rooms.map((room) => [room.id, room]))
  const areasById = new Map(areas.map((area) => [area.id, area]))
  const areaGroups = new Map<string, AreaGroup>()
  const roomGroups = new Map<string, RoomGroup>()

  for (const { id, deviceName, shortName, roomId } of devices) {
    const key = roomId || NO_ROOM
    let group = roomGroups.get(key)
    if (!group) {
      // If the device names a room that isn't in the list, the group keeps that room's id but is
      // shown as 'Unassigned' in the area without a name.
      const room = roomsById.get(key)
      const areaId = room?.areaId || NO_AREA
      const area = areasById.get(areaId)
      const areaGroup = areaGroups.get(areaId) ?? {
        areaId,
        areaName: area?.areaName ?? UNASSIGNED,
        icon: area?.icon,
        rooms: [],
        totalDevices: 0,
      }
      areaGroups.set(areaId, areaGroup)
      group = { roomId: key, roomName: room?.roomName ?? UNASSIGNED, devices: [] }
      roomGroups.set(key, group)
      // The area holds the same object as `roomGroups`, so devices that are added later show up in
      // both.
      areaGroup.rooms.push(group)
    }
    group.devices.push({ id, deviceName: deviceName || shortName || id })
  }

  // Gives 1 if only the first is last, -1 if only the other is, and 0 if they are alike, in which
  // case the names decide.
  const compareLast = (isLast: boolean, otherIsLast: boolean) =>
    Number(isLast) - Number(otherIsLast)
  const tree = [...areaGroups.values()].sort(
    (one, other) =>
      compareLast(one.areaId === NO_AREA, other.areaId === NO_AREA) ||
      one.areaName.localeCompare(other.areaName),
  )
  for (const area of tree) {
    area.rooms.sort(
      (one, other) =>
        compareLast(one.roomId === NO_ROOM, other.roomId === NO_ROOM) ||
        one.roomName.localeCompare(other.roomName),
    )
    for (const room of area.rooms) {
      room.devices.sort((one, other) => one.deviceName.localeCompare(other.deviceName))
    }
    area.totalDevices = countDevices(area.rooms)
  }
  return tree
}

/** Returns the tree with only those devices whose name contains the text. */
export function searchTree(tree: AreaGroup[], search: string): AreaGroup[] {
  const text = search.trim().toLowerCase()
  if (!text) return tree
  return tree.flatMap((area) => {
    const rooms = area.rooms.flatMap((room) => {
      const devices = room.devices.filter((device) =>
        device.deviceName.toLowerCase().includes(text),
      )
      return devices.length > 0 ? [{ ...room, devices }] : []
    })
    // The total is counted again, so an area with 5 devices of which 2 match shows 2. Rooms and
    // areas without a match are dropped.
    return rooms.length > 0 ? [{ ...area, rooms, totalDevices: countDevices(rooms) }] : []
  })
}

const countDevices = (rooms: RoomGroup[]) =>
  rooms.reduce((sum, { devices }) => sum + devices.length, 0)
