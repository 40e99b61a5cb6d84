/*
 * Narrows scenes by a search text and splits them into one group for each room that has scenes.
 * Both functions look rooms up by ID, so a scene whose room is gone can be found only by its own
 * name and is grouped with those that have no room.
 */
import { groupRecords, indexById, UNASSIGNED } from '@/devices/model/records'
import type { Room, Scene } from '@/devices/model/types'

type PlacedRoom = Pick<Room, 'id' | 'roomName' | 'sortOrder' | 'icon'>

export interface SceneGroup {
  /** Missing for scenes that belong to no room. */
  room?: PlacedRoom
  scenes: Scene[]
}

export function searchScenes(
  scenes: readonly Scene[],
  rooms: readonly PlacedRoom[],
  search: string,
): readonly Scene[] {
  const text = search.trim().toLowerCase()
  // A blank search returns the given array itself, not a copy.
  if (!text) return scenes
  const roomsById = indexById(rooms)
  return scenes.filter(({ sceneName, roomId }) =>
    [sceneName, roomsById.get(roomId ?? '')?.roomName].some((name) =>
      name?.toLowerCase().includes(text),
    ),
  )
}

/** Groups the scenes by room. Scenes without a room, or whose room was deleted, come first. */
export function groupScenes(scenes: readonly Scene[], rooms: readonly PlacedRoom[]): SceneGroup[] {
  const roomsById = indexById(rooms)
  const groups = groupRecords(scenes, ({ roomId }) => (roomsById.has(roomId ?? '') ? roomId : null))
  // `filter` makes a new array, so sorting it leaves the caller's `rooms` in order. Rooms with
  // equal `sortOrder` are sorted by name.
  const roomGroups = rooms
    .filter(({ id }) => groups.has(id))
    .sort((a, b) => a.sortOrder - b.sortOrder || a.roomName.localeCompare(b.roomName))
    .map((room) => ({ room, scenes: groups.get(room.id)! }))
  const scenesWithoutRoom = groups.get(UNASSIGNED)
  return scenesWithoutRoom ? [{ scenes: scenesWithoutRoom }, ...roomGroups] : roomGroups
}
