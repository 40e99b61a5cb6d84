import { groupRecords, indexById, UNASSIGNED } from '@/devices/model/records'
import type { Room, Scene } from '@/devices/model/types'

type PlacedRoom = Pick<Room, 'id' | 'roomName' | 'sortOrder' | 'icon'>

export interface SceneGroup {
  /** Missing for the scenes of the whole home. */
  room?: PlacedRoom
  scenes: Scene[]
}

/** Finds scenes by their own name or by that of their room. */
export function searchScenes(
  scenes: readonly Scene[],
  rooms: readonly PlacedRoom[],
  search: string,
): readonly Scene[] {
  const text = search.trim().toLowerCase()
  if (!text) return scenes
  const places = indexById(rooms)
  return scenes.filter(({ sceneName, roomId }) =>
    [sceneName, places.get(roomId ?? '')?.roomName].some((name) =>
      name?.toLowerCase().includes(text),
    ),
  )
}

/** Scenes of the whole home first, and with them those whose room was deleted; then room by room. */
export function groupScenes(scenes: readonly Scene[], rooms: readonly PlacedRoom[]): SceneGroup[] {
  const known = indexById(rooms)
  const groups = groupRecords(scenes, ({ roomId }) => (known.has(roomId ?? '') ? roomId : null))
  const inRooms = rooms
    .filter(({ id }) => groups.has(id))
    .sort((a, b) => a.sortOrder - b.sortOrder || a.roomName.localeCompare(b.roomName))
    .map((room) => ({ room, scenes: groups.get(room.id)! }))
  const ofHome = groups.get(UNASSIGNED)
  return ofHome ? [{ scenes: ofHome }, ...inRooms] : inRooms
}
