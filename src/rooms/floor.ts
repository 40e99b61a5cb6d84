import type { Room } from '@/devices/model/types'

/** The floor of a room, the ground floor's 0 included. Hubs keep an empty text where there is none. */
export function floorOf({ floorNumber }: Pick<Room, 'floorNumber'>): number | null {
  const floor: unknown = floorNumber
  const isTold = typeof floor === 'number' || (typeof floor === 'string' && floor.trim() !== '')
  return isTold && Number.isFinite(Number(floor)) ? Number(floor) : null
}
