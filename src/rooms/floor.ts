import type { Room } from '@/devices/model/types'

/**
 * Returns a room's floor, or null if it has none. The ground floor is 0. Some hubs store an empty
 * text for a room without a floor.
 */
export function floorOf({ floorNumber }: Pick<Room, 'floorNumber'>): number | null {
  const floor: unknown = floorNumber
  const isSet = typeof floor === 'number' || (typeof floor === 'string' && floor.trim() !== '')
  return isSet && Number.isFinite(Number(floor)) ? Number(floor) : null
}
