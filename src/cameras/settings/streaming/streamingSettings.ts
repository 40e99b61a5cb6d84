/**
 * The settings for the streams and recordings of all cameras. The hub may store more fields than
 * these.
 */
export interface StreamingSettings {
  maxBitrate: number
  resolution: string
  maxViewers: number
  segmentDuration: number
  hlsSegmentLength: number
  hlsPlaylistSize: number
  retentionDays: number
  storageCalcInterval: number
  generateThumbnails: boolean
  motionDetectionEnabled: boolean
  mergeWindow: number
}

export const defaults: StreamingSettings = {
  maxBitrate: 4000,
  resolution: '1920x1080',
  maxViewers: 5,
  segmentDuration: 30,
  hlsSegmentLength: 6,
  hlsPlaylistSize: 5,
  retentionDays: 30,
  storageCalcInterval: 6,
  generateThumbnails: true,
  motionDetectionEnabled: true,
  mergeWindow: 180,
}

export const resolutions = [
  { value: '3840x2160', label: '4K (3840x2160)' },
  { value: '2560x1440', label: '2K (2560x1440)' },
  { value: '1920x1080', label: '1080p (1920x1080)' },
  { value: '1280x720', label: '720p (1280x720)' },
  { value: '854x480', label: '480p (854x480)' },
  { value: '640x360', label: '360p (640x360)' },
]

export interface StreamingNumber {
  label: string
  hint: string
  min: number
  max: number
  step?: number
  presets?: { value: number; label: string }[]
  /** Returns a text about the effect of the chosen number. */
  note?: (settings: StreamingSettings) => string
}

export const numberFields = {
  maxBitrate: {
    label: 'Max Bitrate (kbps)',
    hint: 'Maximum bitrate for HLS streams',
    min: 500,
    max: 10_000,
    step: 100,
    presets: [
      { value: 2000, label: 'Low (2 Mbps)' },
      { value: 4000, label: 'Medium (4 Mbps)' },
      { value: 6000, label: 'High (6 Mbps)' },
      { value: 8000, label: 'Ultra (8 Mbps)' },
    ],
  },
  maxViewers: {
    label: 'Max Viewers Per Camera',
    hint: 'Maximum concurrent viewers allowed per camera stream',
    min: 1,
    max: 20,
    note: ({ maxViewers }) => `Current: ${maxViewers} viewer${maxViewers === 1 ? '' : 's'}`,
  },
  segmentDuration: {
    label: 'Recording Segment Duration (minutes)',
    hint: 'How often to create new recording files (rotation interval)',
    min: 5,
    max: 120,
    step: 5,
    presets: [15, 30, 60].map((value) => ({ value, label: `${value} min` })),
  },
  hlsSegmentLength: {
    label: 'HLS Segment Length (seconds)',
    hint: 'Duration of each HLS segment file (affects latency)',
    min: 2,
    max: 10,
    note: () => 'Shorter = lower latency, more CPU usage',
  },
  hlsPlaylistSize: {
    label: 'HLS Playlist Size',
    hint: 'Number of segments to keep in playlist',
    min: 3,
    max: 20,
    note: ({ hlsSegmentLength, hlsPlaylistSize }) =>
      `Buffer size: ${Math.round(hlsSegmentLength * hlsPlaylistSize)}s`,
  },
  retentionDays: {
    label: 'Recording Retention (days)',
    hint: 'How long to keep recordings before automatic deletion',
    min: 1,
    max: 365,
    presets: [
      { value: 7, label: '1 week' },
      { value: 30, label: '1 month' },
      { value: 90, label: '3 months' },
    ],
  },
  storageCalcInterval: {
    label: 'Storage Calculation Interval (hours)',
    hint: 'How often to recalculate storage usage for cameras',
    min: 1,
    max: 24,
  },
  mergeWindow: {
    label: 'Motion Event Merge Window (seconds)',
    hint: 'Events within this window will be merged into single recording',
    min: 30,
    max: 600,
    step: 30,
    presets: [
      { value: 60, label: '1 min' },
      { value: 180, label: '3 min' },
      { value: 300, label: '5 min' },
    ],
  },
} satisfies Record<string, StreamingNumber>

export type NumberName = keyof typeof numberFields

/** Returns why a number is invalid, or an empty text if it is valid. */
export function numberError({ min, max, step = 1 }: StreamingNumber, value: number | null): string {
  if (value === null) return 'Enter a number'
  if (value < min || value > max) return `Enter a number from ${min} to ${max}`
  return (value - min) % step === 0 ? '' : `Use steps of ${step}, starting from ${min}`
}

/** Returns the error texts of all invalid fields. */
export function settingsErrors(settings: StreamingSettings): Partial<Record<NumberName, string>> {
  const errors = (Object.keys(numberFields) as NumberName[])
    .filter((name) => name !== 'mergeWindow' || settings.motionDetectionEnabled)
    .map((name) => [name, numberError(numberFields[name], settings[name])])
    .filter(([, errorText]) => errorText)
  return Object.fromEntries(errors)
}

/** Estimates the storage in gigabytes for one camera that records all the time. */
export function estimateStorage({ maxBitrate, retentionDays }: StreamingSettings) {
  const round = (value: number) => Math.round(value * 100) / 100
  const hour = round(((maxBitrate * 1000) / 8) * (3600 / 1024 ** 3))
  const day = round(hour * 24)
  return { hour, day, retention: round(day * retentionDays) }
}
