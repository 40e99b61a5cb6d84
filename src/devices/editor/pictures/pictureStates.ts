import type { Device } from '@/devices/model/types'

/** Returns which states the pictures of a device can show: switched on, or how far it has moved. */
export function pictureStates({
  deviceControl,
  deviceType,
}: Pick<Device, 'deviceControl' | 'deviceType'>) {
  const kinds = `${deviceControl ?? ''} ${deviceType ?? ''}`.toLowerCase()
  return { switches: /light|switch/.test(kinds), moves: /cover|blind|shade/.test(kinds) }
}
