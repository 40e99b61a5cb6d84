/** From Sunday on, as alarms count them. */
export const dayKeys = [
  'views.alarms.daysSu',
  'views.alarms.daysMo',
  'views.alarms.daysTu',
  'views.alarms.daysWe',
  'views.alarms.daysTh',
  'views.alarms.daysFr',
  'views.alarms.daysSa',
] as const

/**
 * Returns a new array. The default sort compares as text, which is enough for the single digits 0
 * to 6.
 */
export const withDayFlipped = (days: readonly number[], day: number): number[] =>
  days.includes(day) ? days.filter((other) => other !== day) : [...days, day].sort()
