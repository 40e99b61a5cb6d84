/** Weekdays from Sunday on, as alarms and schedules count them. */
export const dayKeys = [
  'views.alarms.daysSu',
  'views.alarms.daysMo',
  'views.alarms.daysTu',
  'views.alarms.daysWe',
  'views.alarms.daysTh',
  'views.alarms.daysFr',
  'views.alarms.daysSa',
] as const
