import type { MessageKey } from '@/locales'
import type { WaterStore } from './waterZones'

/** The name of a colour in the theme. */
export type Tone = 'good' | 'warn' | 'bad' | 'info' | 'heat' | 'cool' | 'violet' | 'muted'

export const toneStyle = (tone: Tone) => ({ '--tone': `var(--c-${tone})` })

/** Returns a style that changes the accent colour of an element and everything in it. */
export const accentStyle = (tone: Tone) => ({
  '--c-accent': `var(--c-${tone})`,
  '--c-accent-soft': `var(--c-${tone}-soft)`,
  '--c-accent-strong': `color-mix(in srgb, var(--c-${tone}) 86%, var(--c-text))`,
})

/** A role that a device can have in a zone, such as "Rain Sensor" or "Valve". */
export interface RoleOption {
  /** The hub's name for the role. */
  value: string
  label: string
  icon: string
  tone?: Tone
}

/**
 * One kind of devices in a zone (sensors, outputs or water sources), with its texts and the roles
 * to choose from.
 */
export interface ZoneDevices {
  list: 'sensors' | 'outputs' | 'waterSources'
  role: 'sensorRole' | 'outputRole' | 'sourceType'
  icon: string
  title: MessageKey
  emptyText: MessageKey
  addLabel: MessageKey
  roleLabel: string
  roles: RoleOption[]
  /** The role that is shown for a device whose own role isn't in `roles`. */
  fallbackRole?: string
}

export function roleOf({ roles, fallbackRole, icon }: ZoneDevices, code: string): RoleOption {
  const findRole = (value?: string) => roles.find((role) => role.value === value)
  return findRole(code) ?? findRole(fallbackRole) ?? { value: code, label: code, icon }
}

/**
 * The differences between irrigation and pool. The pages and forms that both services share get
 * this record as a prop.
 */
export interface WaterService {
  /** Also the prefix of the service's translation keys, routes and request paths. */
  name: 'irrigation' | 'pool'
  icon: string
  /** The icon of the zones' tab in the settings. */
  zonesIcon: string
  /** The icon next to the number of outputs on a zone's card. */
  outputIcon: string
  zoneIcons: string[]
  accent: Tone
  runningTone: Tone
  /** Minutes. */
  run: { presets: number[]; maxAmount: number; defaultAmount: number }
  alarm: {
    field: 'leakDetected' | 'chemicalAlert'
    icon: string
    badge: MessageKey
    status: MessageKey
    banner: MessageKey
  }
  /**
   * True if the zone can't be started now: because of a leak in irrigation, or of maintenance in
   * the pool.
   */
  isBlocked(runtime: NonNullable<WaterStore['zones'][number]['runtime']>): boolean
  pause: {
    mode: 'RAIN_DELAY' | 'MAINTENANCE'
    until: 'rainDelayUntil' | 'maintenanceUntil'
    icon: string
    tone: Tone
    label: MessageKey
    status: MessageKey
    question: MessageKey
    confirm: MessageKey
    /** Hours. */
    presets: number[]
  }
  sensors: ZoneDevices
  outputs: ZoneDevices
}
