import type { Device } from '@/devices/model/types'

/**
 * Returns the picture for a device at this level, from 0 to 100. The status pictures stand for
 * equal ranges above 0: of two pictures, the first is shown up to 50. At 0, and for a range without
 * a picture, the device's plain picture is shown.
 */
export function pickStatusThumbnail(
  { thumbnailUrl, statusThumbnailUrls }: Pick<Device, 'thumbnailUrl' | 'statusThumbnailUrls'>,
  level: number,
): string | null {
  const bands = statusThumbnailUrls ?? []
  const band = Math.min(Math.ceil((level * bands.length) / 100), bands.length) - 1
  return bands[band] || thumbnailUrl || null
}

/**
 * Returns the label of a status picture in the device's settings: the highest level at which the
 * picture is shown, such as "50%".
 */
export const statusThumbnailBandLabel = (index: number, bands: number): string =>
  `${Math.round(((index + 1) / bands) * 100)}%`
