import { groupRecords, indexById, UNASSIGNED } from '@/devices/model/records'
import type { Area, Room } from '@/devices/model/types'

export interface RoomSection {
  area: Area
  rooms: Room[]
}

const byOrder = (one: { sortOrder: number }, other: { sortOrder: number }) =>
  (one.sortOrder || 0) - (other.sortOrder || 0)

/**
 * Groups rooms by area. Areas and rooms are sorted by `sortOrder`. Rooms without an area are in
 * `unassigned`. Rooms of an inner area are listed under the outer area, after its own rooms.
 */
export function groupRoomsByArea(rooms: readonly Room[], areas: readonly Area[]) {
  const known = indexById(areas)
  const byArea = groupRecords(rooms.toSorted(byOrder), ({ areaId }) =>
    known.has(areaId ?? '') ? areaId : null,
  )
  const ordered = areas.toSorted(byOrder)
  const within = (area: Area): Area[] => [
    area,
    ...ordered.filter(({ parentAreaId }) => parentAreaId === area.id).flatMap(within),
  ]
  return {
    unassigned: byArea.get(UNASSIGNED) ?? [],
    sections: ordered
      .filter(({ parentAreaId }) => !known.has(parentAreaId ?? ''))
      .map((area): RoomSection => ({
        area,
        rooms: within(area).flatMap(({ id }) => byArea.get(id) ?? []),
      })),
  }
}
