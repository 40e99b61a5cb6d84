import type { MessageKey } from '@/locales'
import type { WaterStore } from './waterZones'

/** A colour of the theme, by its name there. */
export type Tone = 'good' | 'warn' | 'bad' | 'info' | 'heat' | 'cool' | 'violet' | 'muted'

export const toneStyle = (tone: Tone) => ({ '--tone': `var(--c-${tone})` })

/** Gives whatever stands below it another accent than the theme's. */
export const accentStyle = (tone: Tone) => ({
  '--c-accent': `var(--c-${tone})`,
  '--c-accent-soft': `var(--c-${tone}-soft)`,
  '--c-accent-strong': `color-mix(in srgb, var(--c-${tone}) 86%, var(--c-text))`,
})

/** What a device does for a zone. */
export interface RoleOption {
  /** The role's name at the hub. */
  value: string
  label: string
  icon: string
  tone?: Tone
}

/** One kind of devices that belong to a zone. */
export interface ZoneDevices {
  list: 'sensors' | 'outputs' | 'waterSources'
  role: 'sensorRole' | 'outputRole' | 'sourceType'
  icon: string
  title: MessageKey
  none: MessageKey
  add: MessageKey
  roleLabel: string
  roles: RoleOption[]
  /** What a device counts as whose role isn't among them. */
  otherwise?: string
}

export function roleOf({ roles, otherwise, icon }: ZoneDevices, code: string): RoleOption {
  const named = (value?: string) => roles.find((role) => role.value === value)
  return named(code) ?? named(otherwise) ?? { value: code, label: code, icon }
}

/** What irrigation and pool differ in, for the screens that they share. */
export interface WaterService {
  /** The name of its texts and its pages. */
  name: 'irrigation' | 'pool'
  icon: string
  /** The icon of its zones, where they stand beside their log. */
  zonesIcon: string
  /** Stands for whatever is switched, where it is only counted. */
  outputIcon: string
  zoneIcons: string[]
  accent: Tone
  running: Tone
  /** Minutes. */
  run: { presets: number[]; longest: number; usual: number }
  alarm: {
    field: 'leakDetected' | 'chemicalAlert'
    icon: string
    badge: MessageKey
    status: MessageKey
    banner: MessageKey
  }
  /** Why nothing can be started now. */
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
