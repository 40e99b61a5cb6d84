/*
 * Describes the devices and values that a picker offers, and the selection that it returns. The
 * functions turn raw hub fields into what is displayed: a name, a text, an icon, and the trait
 * that decides on the input. They are pure and replace missing fields with defaults.
 */
import type { EnumOption, LoggingType } from '../model/types'
import { deviceTypeIcons } from '../model/deviceTypeIcons'

/** A value of a device, as the picker's endpoint returns it. */
export interface PickerProperty {
  id: string
  name?: string
  valueKey: string
  valueType?: string
  unit?: string | null
  metadata?: { min_value?: number; max_value?: number; step?: number } | null
  currentValue?: unknown
  modeSettable?: boolean
  loggingType?: LoggingType | null
}

export interface PickerDevice {
  deviceId: string
  deviceName: string
  deviceType?: string
  deviceControl?: string
  roomId?: string | null
  icon?: string | null
  enabled?: boolean
  properties: PickerProperty[]
}

/** Decides which input `ValueInput` shows. */
export type ValueTrait =
  | { trait_type: 'Boolean' | 'Color' | 'String' }
  | {
      trait_type: 'Number'
      unit: string | null
      min_value: number | null
      max_value: number | null
      step: number | null
    }
  | { trait_type: 'Enum'; enum_options: EnumOption[] }

export interface ValueSelection {
  valueId: string
  deviceName: string
  propertyName: string
  currentValue: unknown
  trait: ValueTrait
  loggingType: LoggingType | null
}

/**
 * With `||`, an empty name falls back to the key, too.
 */
export const propertyName = ({ name, valueKey }: PickerProperty) => name || valueKey

export const isLogged = ({ loggingType }: PickerProperty) =>
  Boolean(loggingType) && loggingType !== 'None'

/**
 * Returns the kind of input for a value. The options of an `Enum` are empty here and have to be
 * loaded from the hub.
 */
export function traitOf({ valueType, valueKey, unit, metadata }: PickerProperty): ValueTrait {
  switch ((valueType ?? '').toLowerCase()) {
    case 'boolean':
      return { trait_type: 'Boolean' }
    case 'number':
      return {
        trait_type: 'Number',
        unit: unit ?? null,
        min_value: metadata?.min_value ?? null,
        max_value: metadata?.max_value ?? null,
        step: metadata?.step ?? null,
      }
    case 'enum':
      return { trait_type: 'Enum', enum_options: [] }
    case 'string':
      // A colour has no value type of its own, so the key decides: a string with the key
      // `led_color` becomes `Color`. The check is case-sensitive.
      return { trait_type: (valueKey ?? '').includes('color') ? 'Color' : 'String' }
    default:
      return { trait_type: 'String' }
  }
}

export function propertyText(value: unknown): string {
  // Only missing values become "N/A"; 0 is shown as "0" and false as "Off".
  if (value === undefined || value === null) return 'N/A'
  if (typeof value === 'boolean') return value ? 'On' : 'Off'
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/**
 * Later entries win, so `video` is `camera` whatever `deviceTypeIcons` contains, while `device`
 * can be replaced by it.
 */
const icons: Record<string, string> = {
  device: 'devices',
  ...deviceTypeIcons,
  video: 'camera',
}

export function deviceIcon({ icon }: PickerDevice): string {
  if (!icon) return 'devices'
  const name = icon.toLowerCase()
  // `hasOwn` keeps a name such as `constructor` from finding an inherited member. Names without an
  // entry are returned unchanged, in their original case.
  return Object.hasOwn(icons, name) ? icons[name]! : icon
}

export const deviceKind = ({ deviceControl, deviceType }: PickerDevice) =>
  deviceControl || deviceType || 'other'
