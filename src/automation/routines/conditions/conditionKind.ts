/*
 * Tells the routine editor how to create, describe and check a condition, and lists the sun
 * positions to choose from. `conditionKind` refers to the two functions below it, which both
 * branch on `conditionType` and read the fields of `config` that belong to that type. Missing
 * fields appear as placeholders, so a half-filled condition can still be described.
 */
import { hasValue, textOrPlaceholder, valueNameOf, type EntryKind } from '../editor/entryKind'
import type { RoutineCondition } from '../types'

export const sunPositions = [
  { value: 'before_sunrise', label: 'Before Sunrise' },
  { value: 'after_sunrise', label: 'After Sunrise' },
  { value: 'before_sunset', label: 'Before Sunset' },
  { value: 'after_sunset', label: 'After Sunset' },
]

export const conditionKind: EntryKind<RoutineCondition> = {
  noun: 'Condition',
  typeField: 'conditionType',
  create: () => ({ conditionType: '', config: {} }),
  icons: { device_value: 'sensors', time_of_day: 'schedule', sun_position: 'wb_twilight' },
  otherIcon: 'rule',
  emptyIcon: 'rule',
  emptyText: 'Routine will execute whenever triggered',
  subject: ({ config }) => valueNameOf(config),
  describe: describeRoutineCondition,
  isComplete: isRoutineConditionComplete,
}

export function describeRoutineCondition({ conditionType, config }: RoutineCondition): string {
  switch (conditionType) {
    case 'device_value':
      return `${textOrPlaceholder(config.operator)} ${textOrPlaceholder(config.value)}`
    case 'time_of_day':
      return `Between ${config.startTime || '?'} and ${config.endTime || '?'}`
    case 'sun_position':
      // Replaces only the first underscore, which is enough for `sunPositions`: "before_sunrise"
      // becomes "before sunrise".
      return config.position?.replace('_', ' ') || 'Not set'
    default:
      return JSON.stringify(config)
  }
}

export function isRoutineConditionComplete({ conditionType, config }: RoutineCondition): boolean {
  switch (conditionType) {
    case 'device_value':
      // The value is checked apart from the other fields, because 0 and false are valid values to
      // compare with.
      return Boolean(config.valueId && config.operator) && hasValue(config.value)
    case 'time_of_day':
      return Boolean(config.startTime && config.endTime)
    case 'sun_position':
      return Boolean(config.position)
    default:
      return false
  }
}
