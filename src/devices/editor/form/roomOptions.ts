import type { Area, Room } from '@/devices/model/types'

const UNASSIGNED = 'Unassigned'

/** Returns the rooms as options for a select, grouped by area. Rooms without an area come last. */
export function roomOptions(
  rooms: readonly Room[],
  getArea: (id: string) => Pick<Area, 'areaName'> | undefined,
) {
  const options = rooms.map(({ id, roomName, areaId }) => ({
    value: id,
    label: roomName,
    group: getArea(areaId ?? '')?.areaName || UNASSIGNED,
  }))
  return options.toSorted(
    ({ group: one }, { group: other }) =>
      Number(one === UNASSIGNED) - Number(other === UNASSIGNED) || one.localeCompare(other),
  )
}
