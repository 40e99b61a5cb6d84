/*
 * Chooses the icon and colours for an entry of the security log, and joins the logs of several
 * zones into one list. The two functions are independent of each other and keep no state.
 */
import type { SecurityEventType, SecurityLogEntry } from '../types'

type Tone = 'neutral' | 'accent' | 'good' | 'bad' | 'info'

interface EventLook {
  icon: string
  /** The class for the icon's colour. */
  text: string
  badge: Tone
}

const eventLooks: Record<SecurityEventType, EventLook> = {
  ARMED: { icon: 'lock', text: 'text-good', badge: 'good' },
  DISARMED: { icon: 'lock_open', text: 'text-info', badge: 'info' },
  ALARM_TRIGGERED: { icon: 'alarm', text: 'text-bad', badge: 'bad' },
  ALARM_CLEARED: { icon: 'alarm_off', text: 'text-muted', badge: 'accent' },
  SENSOR_BYPASS: { icon: 'visibility_off', text: 'text-muted', badge: 'neutral' },
  SENSOR_TAMPER: { icon: 'warning', text: 'text-warn', badge: 'neutral' },
  PANIC: { icon: 'emergency', text: 'text-bad', badge: 'bad' },
  DURESS_DISARM: { icon: 'priority_high', text: 'text-bad', badge: 'bad' },
  AUTO_ARM: { icon: 'schedule', text: 'text-good', badge: 'good' },
  AUTO_DISARM: { icon: 'schedule', text: 'text-info', badge: 'info' },
}

/**
 * `Object.hasOwn` ignores inherited names such as 'toString', so these get the neutral look, like
 * any unknown type.
 */
export const eventLook = (eventType: string): EventLook =>
  Object.hasOwn(eventLooks, eventType)
    ? eventLooks[eventType as SecurityEventType]
    : { icon: 'info', text: 'text-muted', badge: 'neutral' }

/**
 * Applies to the merged log and not to each zone, after sorting. Of two logs with 80 entries each,
 * the newest 100 of the 160 remain.
 */
const MAX_ENTRIES = 100

/** Merges the logs of several zones into one, with the newest entries first. */
export const mergeLogs = (logs: SecurityLogEntry[][]): SecurityLogEntry[] =>
  logs
    .flat()
    .sort((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt))
    .slice(0, MAX_ENTRIES)
