import type { Device } from '@/devices/model/types'

/**
 * The picture that shows a device at this level, 0 to 100. Its status pictures stand for equal bands
 * of the levels above 0; the plain one shows it off, and stands in where a band has none.
 */
export function pickStatusThumbnail(
  { thumbnailUrl, statusThumbnailUrls }: Pick<Device, 'thumbnailUrl' | 'statusThumbnailUrls'>,
  level: number,
): string | null {
  const bands = statusThumbnailUrls ?? []
  const band = Math.min(Math.ceil((level * bands.length) / 100), bands.length) - 1
  return bands[band] || thumbnailUrl || null
}

/** The upper end of a band, as the settings of a device name it. */
export const statusThumbnailBandLabel = (index: number, bands: number): string =>
  `${Math.round(((index + 1) / bands) * 100)}%`
