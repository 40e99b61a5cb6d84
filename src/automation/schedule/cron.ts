/* Cron expressions of five fields: minute, hour, day of the month, month, weekday. */

export const cronPresets: { label: string; expression: string }[] = [
  { label: 'Every minute', expression: '* * * * *' },
  { label: 'Every 5 min', expression: '*/5 * * * *' },
  { label: 'Every 15 min', expression: '*/15 * * * *' },
  { label: 'Every 30 min', expression: '*/30 * * * *' },
  { label: 'Hourly', expression: '0 * * * *' },
  { label: 'Every 2 hours', expression: '0 */2 * * *' },
  { label: 'Daily midnight', expression: '0 0 * * *' },
  { label: 'Daily 8 AM', expression: '0 8 * * *' },
  { label: 'Weekdays 8 AM', expression: '0 8 * * 1-5' },
  { label: 'Mon/Wed/Fri', expression: '0 8 * * 1,3,5' },
  { label: 'Weekly (Mon)', expression: '0 8 * * 1' },
  { label: 'Monthly', expression: '0 8 1 * *' },
]

const dayNames = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const monthNames = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')

/** Returns the five fields, or null if there are more or fewer. */
export function cronFields(expression: string): string[] | null {
  const fields = expression.trim().split(/\s+/)
  return fields.length === 5 ? fields : null
}

/** Checks only the number of fields. Their content is checked by the hub. */
export const isValidCronExpression = (expression: string) => cronFields(expression) !== null

/**
 * True if the user has typed an invalid expression. An expression that the hub has already stored
 * is always accepted, because some hubs use formats that this program can't parse.
 */
export const isInvalidSchedule = (typedExpression: string, storedExpressions: readonly string[]) =>
  !storedExpressions.includes(typedExpression) && !isValidCronExpression(typedExpression)

/**
 * Returns the time of day as `07:30`, or an empty text if the schedule runs at several times or not
 * on every date.
 */
export function timeOfDay(expression: string): string {
  const [minute = '', hour = '', ...date] = cronFields(expression) ?? []
  const isSingleTime = [minute, hour].every((field) => /^\d{1,2}$/.test(field))
  if (!isSingleTime || Number(minute) > 59 || Number(hour) > 23 || !isEveryDate(date)) return ''
  return `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
}

/**
 * Returns the schedule's weekdays, with 0 for Sunday. For a schedule that runs every day the list
 * is empty.
 */
export function weekdaysOf(expression: string): number[] {
  const weekday = cronFields(expression)?.[4] ?? ''
  if (!/^[0-7]([-,][0-7])*$/.test(weekday)) return []
  const namedDays = weekday.split(',').flatMap(daysBetween)
  return [0, 1, 2, 3, 4, 5, 6].filter((day) => namedDays.includes(day))
}

export function isForEveryDay(expression: string): boolean {
  const [, , ...date] = cronFields(expression) ?? []
  return isEveryDate(date) && date[2] === '*'
}

const isEveryDate = ([day, month]: string[]) => day === '*' && month === '*'

/** Returns the weekdays of a range: `1-5` is Monday to Friday. Both 0 and 7 are Sunday. */
function daysBetween(part: string): number[] {
  const [first, last = first] = part.split('-').map(Number) as [number, number?]
  return Array.from({ length: last! - first + 1 }, (_, index) => (first + index) % 7)
}

const defaultFields = ['0', '6', '*', '*', '*']

export function withTime(expression: string, time: string): string {
  const [hour, minute] = time.split(':').map(Number)
  return [minute, hour, ...(cronFields(expression) ?? defaultFields).slice(2)].join(' ')
}

export const dayOfMonth = (expression: string): string =>
  (cronFields(expression) ?? defaultFields)[2]!

/**
 * Returns the expression with other weekdays. If `days` is empty, the schedule runs on `monthDay`
 * instead. Weekdays and a day of the month are never combined, because cron would then run on every
 * day that matches one of the two.
 */
export function withWeekdays(expression: string, days: readonly number[], monthDay = '*'): string {
  const [minute, hour, , month] = cronFields(expression) ?? defaultFields
  const weekdays = days.length % 7 === 0 ? '*' : days.join(',')
  return [minute, hour, days.length ? '*' : monthDay, month, weekdays].join(' ')
}

export function describeCronExpression(expression: string): string {
  const preset = cronPresets.find((item) => item.expression === expression)
  if (preset) return preset.label
  if (!expression) return ''
  const customLabel = `Custom: ${expression}`
  const fields = expression.split(/\s+/)
  if (fields.length !== 5) return customLabel
  const [minute, hour, day, month, weekday] = fields as [string, string, string, string, string]

  const isEveryDay = day === '*' && month === '*' && weekday === '*'
  if (isEveryDay && minute.startsWith('*/') && hour === '*') {
    return `Every ${minute.slice(2)} minutes`
  }
  if (isEveryDay && minute === '0' && hour.startsWith('*/')) return `Every ${hour.slice(2)} hours`
  if (weekday !== '*') {
    const names = weekday.split(',').map((part) => dayNames[indexIn(part, 0)] ?? part)
    return `Every ${names.join(', ')}${timeText(minute, hour)}`
  }
  if (day !== '*') {
    const name = month === '*' ? 'every month' : (monthNames[indexIn(month, 1)] ?? month)
    return `Day ${day} of ${name}${timeText(minute, hour)}`
  }
  if (minute === '*') return hour === '*' ? 'Every minute' : `Every minute of hour ${hour}`
  return hour === '*' ? `Minute ${minute} of every hour` : customLabel
}

/**
 * Converts a weekday or month of a cron expression to its index in `dayNames` or `monthNames`.
 * `first` is the lowest number of the field: 0 for weekdays, 1 for months. Returns -1 for anything
 * but a plain number, such as a range.
 */
const indexIn = (part: string, first: number) =>
  /^(0|[1-9]\d?)$/.test(part) ? Number(part) - first : -1

/**
 * Returns " at 7:30 AM", or an empty text if the minute or the hour doesn't begin with a number.
 */
function timeText(minute: string, hour: string): string {
  const [minutes, hours] = [Number.parseInt(minute), Number.parseInt(hour)]
  if (Number.isNaN(minutes) || Number.isNaN(hours)) return ''
  const time = `${hours % 12 || 12}:${String(minutes).padStart(2, '0')}`
  return ` at ${time} ${hours >= 12 ? 'PM' : 'AM'}`
}

/** Returns "2nd", "3rd", "4th" and so on. Only meant for small numbers: 22 becomes "22th". */
export const ordinal = (count: number) => `${count}${{ 2: 'nd', 3: 'rd' }[count] ?? 'th'}`
