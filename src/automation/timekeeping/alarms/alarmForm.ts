import type { Alarm } from '../types'

export type AlarmForm = Pick<Alarm, 'label' | 'time' | 'daysOfWeek' | 'sound'> & {
  /** Null while the field is empty. */
  snoozeDuration: number | null
}

/**
 * Returns the form for an alarm, or for a new one. The weekdays are copied, so that editing them
 * doesn't change the alarm before it is saved.
 */
export const alarmFormOf = (alarm: Alarm | null): AlarmForm => ({
  label: alarm?.label ?? '',
  time: alarm?.time ?? '07:00',
  daysOfWeek: [...(alarm?.daysOfWeek ?? [])],
  snoozeDuration: alarm?.snoozeDuration ?? 5,
  sound: alarm?.sound ?? 'classic-alarm',
})

/** Returns the request's body, or null if a required field is empty. */
export function alarmFieldsOf({ snoozeDuration, ...fields }: AlarmForm) {
  if (!fields.label.trim() || !fields.time) return null
  return { ...fields, snoozeDuration: snoozeDuration ?? alarmFormOf(null).snoozeDuration! }
}
