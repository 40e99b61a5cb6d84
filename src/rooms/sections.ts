import { groupRecords, indexById, UNASSIGNED } from '@/devices/model/records'
import type { Area, Room } from '@/devices/model/types'

export interface RoomSection {
  area: Area
  rooms: Room[]
}

const byOrder = (one: { sortOrder: number }, other: { sortOrder: number }) =>
  (one.sortOrder || 0) - (other.sortOrder || 0)

/**
 * The home as people walk through it: rooms that lie nowhere, then each area with its rooms. What
 * lies in an area within another is listed under the outer one, after that one's own rooms.
 */
export function sectionsOf(rooms: readonly Room[], areas: readonly Area[]) {
  const known = indexById(areas)
  const byArea = groupRecords(rooms.toSorted(byOrder), ({ areaId }) =>
    known.has(areaId ?? '') ? areaId : null,
  )
  const isInner = ({ parentAreaId }: Area) => known.has(parentAreaId ?? '')
  const ordered = areas.toSorted(byOrder)
  const roomsOf = ({ id }: Area) => byArea.get(id) ?? []
  return {
    unassigned: byArea.get(UNASSIGNED) ?? [],
    sections: ordered
      .filter((area) => !isInner(area))
      .map((area): RoomSection => {
        const inner = ordered.filter(({ parentAreaId }) => parentAreaId === area.id)
        return { area, rooms: [area, ...inner].flatMap(roomsOf) }
      }),
  }
}
