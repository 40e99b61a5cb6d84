import { groupRecords, indexById, UNASSIGNED } from '@/devices/model/records'
import type { Area, Room } from '@/devices/model/types'

export interface RoomSection {
  area: Area
  rooms: Room[]
}

const compareSortOrder = (one: { sortOrder: number }, other: { sortOrder: number }) =>
  (one.sortOrder || 0) - (other.sortOrder || 0)

/**
 * Groups rooms by area. Areas and rooms are sorted by `sortOrder`. Rooms without an area are in
 * `unassigned`. Rooms of an inner area are listed under the outer area, after its own rooms.
 */
export function groupRoomsByArea(rooms: readonly Room[], areas: readonly Area[]) {
  const areasById = indexById(areas)
  const roomsByArea = groupRecords(rooms.toSorted(compareSortOrder), ({ areaId }) =>
    areasById.has(areaId ?? '') ? areaId : null,
  )
  const sortedAreas = areas.toSorted(compareSortOrder)
  const withInnerAreas = (area: Area): Area[] => [
    area,
    ...sortedAreas.filter(({ parentAreaId }) => parentAreaId === area.id).flatMap(withInnerAreas),
  ]
  return {
    unassigned: roomsByArea.get(UNASSIGNED) ?? [],
    sections: sortedAreas
      .filter(({ parentAreaId }) => !areasById.has(parentAreaId ?? ''))
      .map((area): RoomSection => ({
        area,
        rooms: withInnerAreas(area).flatMap(({ id }) => roomsByArea.get(id) ?? []),
      })),
  }
}
