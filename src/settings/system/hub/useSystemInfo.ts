import { readRecord, useHubRecord, type HubRecord } from '@/core/useHubRecord'

interface Space {
  /** Bytes. */
  used?: number
  total?: number
}

/** Information about the hub. Each field can be missing, because not every machine provides it. */
export interface SystemInfo {
  version?: string
  platform?: string
  hostname?: string
  /** Seconds since the hub's program started. */
  uptime?: number
  /** Seconds since the machine started. */
  systemUptime?: number
  isDocker?: boolean
  hasDockerSocket?: boolean
  memory?: Space
  disk?: Space & { usedPercent?: number }
  cpu?: { usage?: number; model?: string; cores?: number }
  /** Degrees Celsius. */
  cpuTemperature?: { main?: number }
  network?: { ip?: string }
}

export function useSystemInfo(): HubRecord<SystemInfo> {
  return useHubRecord<SystemInfo>({
    initial: {},
    load: () => readRecord('/system/info', {}),
  })
}

/** Returns a text such as `3d 4h 12m`, or an empty one if the duration isn't known. */
export function durationText(seconds: number | undefined): string {
  if (!seconds) return ''
  const minutes = Math.floor(seconds / 60)
  return `${Math.floor(minutes / 1440)}d ${Math.floor(minutes / 60) % 24}h ${minutes % 60}m`
}

/** Returns a text such as `1.50 GB`, or an empty one if the size isn't known. */
export const gigabytes = (bytes: number | undefined): string =>
  bytes ? `${(bytes / 1024 ** 3).toFixed(2)} GB` : ''

export function diskTone(
  percent: number,
  limits: { diskWarningPercent: number; diskCriticalPercent: number },
): 'good' | 'warn' | 'bad' {
  if (percent >= limits.diskCriticalPercent) return 'bad'
  return percent >= limits.diskWarningPercent ? 'warn' : 'good'
}
