import type { Alarm } from '../types'

export type AlarmForm = Pick<Alarm, 'label' | 'time' | 'daysOfWeek' | 'sound'> & {
  /** Null while its field is empty. */
  snoozeDuration: number | null
}

/** A copy: what is typed changes the alarm only once it is saved. */
export const alarmFormOf = (alarm: Alarm | null): AlarmForm => ({
  label: alarm?.label ?? '',
  time: alarm?.time ?? '07:00',
  daysOfWeek: [...(alarm?.daysOfWeek ?? [])],
  snoozeDuration: alarm?.snoozeDuration ?? 5,
  sound: alarm?.sound ?? 'classic-alarm',
})

/** What the hub is told; null while something is missing. */
export function alarmFieldsOf({ snoozeDuration, ...fields }: AlarmForm) {
  if (!fields.label.trim() || !fields.time) return null
  return { ...fields, snoozeDuration: snoozeDuration ?? alarmFormOf(null).snoozeDuration! }
}
