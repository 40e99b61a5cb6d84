import type { Device } from '@/devices/model/types'

/**
 * Returns whether a device can have a picture for "on" (`switches`), and pictures for its positions
 * (`moves`).
 */
export function pictureStates({
  deviceControl,
  deviceType,
}: Pick<Device, 'deviceControl' | 'deviceType'>) {
  const kinds = `${deviceControl ?? ''} ${deviceType ?? ''}`.toLowerCase()
  return { switches: /light|switch/.test(kinds), moves: /cover|blind|shade/.test(kinds) }
}
