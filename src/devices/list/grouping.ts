import { groupRecords, UNASSIGNED } from '@/devices/model/records'
import { compareDeviceTypes } from '@/devices/model/sorting'
import type { Area, Device, Integration, Room } from '@/devices/model/types'
import { deviceTypeIcons } from '@/devices/model/deviceTypeIcons'

/* Search and grouping for pages that list devices. */

export interface RecordsById {
  rooms: ReadonlyMap<string, Room>
  areas: ReadonlyMap<string, Area>
  /**
   * Omit this if all devices belong to the same integration. Otherwise a search for the
   * integration's name would find every device.
   */
  integrations?: ReadonlyMap<string, Integration>
}

export const NO_AREA = 'no-area'
export const NO_TYPE = 'no-type'

const byId = <T extends { id: string }>(records: readonly T[]) =>
  new Map(records.map((record) => [record.id, record]))

export const indexRecords = (
  rooms: readonly Room[],
  areas: readonly Area[],
  integrations?: readonly Integration[],
): RecordsById => ({
  rooms: byId(rooms),
  areas: byId(areas),
  integrations: integrations && byId(integrations),
})

export const integrationNameOf = (device: Device, { integrations }: RecordsById) =>
  integrations?.get(device.integrationId ?? '')?.integrationName ?? 'Unknown'

/** Returns the id of a device's room, or null if the room was deleted. */
export const roomIdOf = ({ roomId }: Device, rooms: RecordsById['rooms']) =>
  roomId && rooms.has(roomId) ? roomId : null

/** Returns the devices whose name, type, room or integration contains the text. */
export function searchDevices(
  devices: readonly Device[],
  search: string,
  recordsById: RecordsById,
): readonly Device[] {
  const text = search.trim().toLowerCase()
  if (!text) return devices
  return devices.filter((device) => {
    const { deviceName, shortName, deviceControl, deviceType, roomId } = device
    const room = roomId
      ? (recordsById.rooms.get(roomId)?.roomName ?? 'Unknown Room, No Room')
      : 'No Room'
    const integration = recordsById.integrations && integrationNameOf(device, recordsById)
    const texts = [deviceName, shortName, deviceControl, deviceType, room, integration]
    return texts.some((item) => item?.toLowerCase().includes(text))
  })
}

export interface RoomGroup {
  room: Room
  devices: Device[]
}

export interface AreaGroup {
  id: string
  area?: Area
  /** Devices without a room. Only the last group, which has no area, contains them. */
  unassigned: Device[]
  rooms: RoomGroup[]
}

export const sortedByOrder = (devices: readonly Device[]): Device[] =>
  devices.toSorted((one, other) => (one.sortOrder || 0) - (other.sortOrder || 0))

/**
 * Groups devices by area and room. With `empty`, rooms and areas without devices are included, and
 * there is always a last group for devices without a room.
 */
export function groupByRooms(
  devices: readonly Device[],
  recordsById: RecordsById,
  { empty = false } = {},
): AreaGroup[] {
  const byRoom = groupRecords(sortedByOrder(devices), (device) =>
    roomIdOf(device, recordsById.rooms),
  )
  const rooms = [...recordsById.rooms.values()]
    .filter(({ id }) => empty || byRoom.has(id))
    .sort(
      (one, other) => one.sortOrder - other.sortOrder || one.roomName.localeCompare(other.roomName),
    )

  const groups = new Map<string, AreaGroup>()
  function getOrCreateGroup(id: string) {
    let group = groups.get(id)
    if (!group) {
      group = { id, area: recordsById.areas.get(id), unassigned: [], rooms: [] }
      groups.set(id, group)
    }
    return group
  }
  if (empty) for (const id of recordsById.areas.keys()) getOrCreateGroup(id)
  for (const room of rooms) {
    getOrCreateGroup(room.areaId || NO_AREA).rooms.push({
      room,
      devices: byRoom.get(room.id) ?? [],
    })
  }
  const unassigned = byRoom.get(UNASSIGNED)
  if (unassigned || empty) getOrCreateGroup(NO_AREA).unassigned = unassigned ?? []

  return [...groups.values()].sort(
    (one, other) =>
      Number(one.id === NO_AREA) - Number(other.id === NO_AREA) ||
      compareAreas(one.area, other.area),
  )
}

/** Returns 0 if the hub has no record of one of the areas, so that the order doesn't change. */
function compareAreas(one?: Area, other?: Area): number {
  if (!one || !other) return 0
  return one.sortOrder - other.sortOrder || one.areaName.localeCompare(other.areaName)
}

export interface TypeGroup {
  type: string
  devices: Device[]
}

/** Returns the type under which a device with this `deviceControl` is grouped. */
export const typeGroupOf = (control: string | undefined) =>
  !control || ['other', 'none'].includes(control) ? NO_TYPE : control

/** Groups devices by type. Within a type they are sorted by area and room. */
export function groupByTypes(devices: readonly Device[], recordsById: RecordsById): TypeGroup[] {
  const roomOf = ({ roomId }: Device) => recordsById.rooms.get(roomId ?? '')
  const areaIdOf = (device: Device) => roomOf(device)?.areaId
  return [...groupRecords(devices, ({ deviceControl }) => typeGroupOf(deviceControl))]
    .map(([type, devicesOfType]) => ({
      type,
      devices: [...groupRecords(devicesOfType, areaIdOf)]
        .sort(
          unassignedLast(([one], [other]) =>
            compareAreas(recordsById.areas.get(one), recordsById.areas.get(other)),
          ),
        )
        .flatMap(([, devicesOfArea]) =>
          [...groupRecords(devicesOfArea, ({ roomId }) => roomId)]
            .sort(
              unassignedLast(([one], [other]) =>
                compareRooms(recordsById.rooms.get(one), recordsById.rooms.get(other)),
              ),
            )
            .flatMap(([, devicesOfRoom]) => devicesOfRoom),
        ),
    }))
    .sort((one, other) => compareDeviceTypes(one.type, other.type))
}

type Group = [id: string, devices: Device[]]

/** Sorts the group of devices without an area or room to the end. */
const unassignedLast =
  (compare: (one: Group, other: Group) => number) =>
  (one: Group, other: Group): number =>
    Number(one[0] === UNASSIGNED) - Number(other[0] === UNASSIGNED) || compare(one, other)

function compareRooms(one?: Room, other?: Room): number {
  if (!one || !other) return 0
  return one.sortOrder - other.sortOrder || one.roomName.localeCompare(other.roomName)
}

const typeIcons: Record<string, string> = {
  ...deviceTypeIcons,
  climate: 'thermostat',
  binary_sensor: 'sensors',
  media_player: 'tv',
  alarm: 'notifications_active',
}

export function typeIcon(type: string): string {
  if (type === NO_TYPE) return 'help_outline'
  const key = type.toLowerCase()
  return Object.hasOwn(typeIcons, key) ? typeIcons[key]! : 'devices'
}

/** Returns a title such as "Binary Sensor" for `binary_sensor`. */
export const typeTitle = (type: string) =>
  type
    .split('_')
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1).toLowerCase())
    .join(' ')
