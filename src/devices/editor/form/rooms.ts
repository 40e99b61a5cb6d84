import type { Area, Room } from '@/devices/model/types'

const UNASSIGNED = 'Unassigned'

/** The rooms by the names of their areas; those without one come last. */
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
