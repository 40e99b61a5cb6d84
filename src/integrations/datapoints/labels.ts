const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const parseAge = (time: unknown) => {
  const date = typeof time === 'string' || typeof time === 'number' ? new Date(time) : undefined
  if (!date || !time || Number.isNaN(date.getTime())) return undefined
  return { date, ms: Date.now() - date.getTime() }
}

/** Returns "Just now", "5m ago" or "3h ago", and after a day the date and time. */
export function formatLastUpdated(time: unknown): string {
  const elapsed = parseAge(time)
  if (!elapsed) return '-'
  if (elapsed.ms < HOUR) return minutesAgo(elapsed.ms)
  if (elapsed.ms < DAY) return `${Math.floor(elapsed.ms / HOUR)}h ago`
  const clock = elapsed.date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
  return `${elapsed.date.toLocaleDateString()} ${clock}`
}

/** Like `formatLastUpdated`, but returns the date and time after one hour already. */
export function formatAddressUpdated(time: unknown): string {
  const elapsed = parseAge(time)
  if (!elapsed) return '-'
  return elapsed.ms < HOUR ? minutesAgo(elapsed.ms) : elapsed.date.toLocaleString()
}

const minutesAgo = (ms: number) => (ms < MINUTE ? 'Just now' : `${Math.floor(ms / MINUTE)}m ago`)

const clusterNames = new Map([
  [3, 'Identify'],
  [4, 'Groups'],
  [5, 'Scenes'],
  [6, 'On/Off'],
  [8, 'Level Control'],
  [29, 'Descriptor'],
  [768, 'Color Control'],
  [1026, 'Temperature'],
  [1029, 'Humidity'],
  [1030, 'Occupancy'],
])

/** Returns "0x1A", or a dash if the value isn't a number. */
export const hex = (number: unknown) =>
  typeof number === 'number' ? `0x${number.toString(16).toUpperCase()}` : '-'

export const matterClusterName = (id: number) => clusterNames.get(id) ?? `Cluster ${hex(id)}`

/** Returns "DPT9". Some ETS projects write the type as "DPST-9-1", which is returned unchanged. */
export function dptLabel(dptType: unknown, dpt: unknown): string {
  if (dptType) return /^dp/i.test(String(dptType)) ? String(dptType) : `DPT${String(dptType)}`
  return dpt ? String(dpt) : '-'
}
