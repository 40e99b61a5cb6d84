import type { Device } from '@/devices/model/types'

/**
 * Returns whether a device can have a picture for "on" (`hasOnState`), and pictures for its
 * positions (`hasPositions`).
 */
export function pictureStates({
  deviceControl,
  deviceType,
}: Pick<Device, 'deviceControl' | 'deviceType'>) {
  const kinds = `${deviceControl ?? ''} ${deviceType ?? ''}`.toLowerCase()
  return { hasOnState: /light|switch/.test(kinds), hasPositions: /cover|blind|shade/.test(kinds) }
}
