/**
 * The translation keys of the weekdays' names. Sunday comes first, because it is 0 in alarms and
 * cron expressions.
 */
export const weekdayKeys = [
  'views.alarms.daysSu',
  'views.alarms.daysMo',
  'views.alarms.daysTu',
  'views.alarms.daysWe',
  'views.alarms.daysTh',
  'views.alarms.daysFr',
  'views.alarms.daysSa',
] as const
