import type { RoutineCondition, RoutineTrigger } from '@/automation/routines/types'
import { sunHours } from './home/curves'

/* Checks the triggers and conditions of routines. */

const DAY_MINUTES = 24 * 60

/**
 * Lowest and highest number in the five fields of a cron expression: minute, hour, day of the
 * month, month and weekday. Both 0 and 7 are Sunday.
 */
const limits = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
]
type Numbers = Set<number>
type FiveSets = [Numbers, Numbers, Numbers, Numbers, Numbers]

/**
 * Returns a function that is true for the minutes of a cron expression, or null if the expression
 * is invalid.
 */
export function parseCron(expression: string): ((now: Date) => boolean) | null {
  const fields = expression.trim().split(/\s+/)
  const sets = fields.map((field, index) => numbersOf(field, limits[index] ?? [0, -1]))
  if (fields.length !== 5 || sets.includes(null)) return null
  const [minutes, hours, days, months, weekdays] = sets as FiveSets
  if (weekdays.has(7)) weekdays.add(0)
  return (now) => {
    const byDay = days.has(now.getDate())
    const byWeekday = weekdays.has(now.getDay())
    // As in cron: if both a day of the month and a weekday are given, one match is enough.
    const isDay = fields[2] !== '*' && fields[4] !== '*' ? byDay || byWeekday : byDay && byWeekday
    return (
      isDay &&
      minutes.has(now.getMinutes()) &&
      hours.has(now.getHours()) &&
      months.has(now.getMonth() + 1)
    )
  }
}

// Returns the numbers that a field stands for: `*`, `5`, `1-5`, `*/15`, `8-18/2`, or a list of
// these.
function numbersOf(field: string, [min = 0, max = 0]: number[]): Numbers | null {
  const numbers = new Set<number>()
  for (const part of field.split(',')) {
    const match = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(part)
    if (!match) return null
    const [from, to, step] = match.slice(1).map((text) => (text ? Number(text) : undefined))
    const first = from ?? min
    const last = to ?? (from === undefined || step ? max : first)
    if (first < min || last > max || first > last || step === 0) return null
    for (let number = first; number <= last; number += step ?? 1) numbers.add(number)
  }
  return numbers
}

const minuteOfDay = (now: Date) => now.getHours() * 60 + now.getMinutes()

/** True if a trigger by time, sunrise or sunset is due in this minute. */
export function isDue({ triggerType, config }: RoutineTrigger, now: Date): boolean {
  if (triggerType === 'time') return parseCron(config.cronExpression ?? '')?.(now) ?? false
  if (triggerType !== 'sunrise' && triggerType !== 'sunset') return false
  const [sunrise, sunset] = sunHours(now.getTime())
  const event = Math.round((triggerType === 'sunrise' ? sunrise : sunset) * 60)
  const minute = event + (config.offsetMinutes ?? 0)
  return minuteOfDay(now) === (minute + DAY_MINUTES) % DAY_MINUTES
}

export function isConditionMet(
  { conditionType, config }: RoutineCondition,
  valueOf: (id: string) => unknown,
  now: Date,
): boolean {
  if (conditionType === 'device_value') {
    return matchesValue(valueOf(config.valueId ?? ''), config.operator, config.value)
  }
  if (conditionType === 'time_of_day') {
    const [from, to] = [config.startTime, config.endTime].map((time = '00:00') => {
      const [hours, minutes] = time.split(':').map(Number)
      return hours! * 60 + minutes!
    }) as [number, number]
    const minute = minuteOfDay(now)
    // If the end is earlier than the start, such as from 22:00 to 06:00, the period spans midnight.
    return from <= to ? minute >= from && minute < to : minute >= from || minute < to
  }
  const [sunrise, sunset] = sunHours(now.getTime())
  const event = config.position?.endsWith('sunrise') ? sunrise : sunset
  return config.position?.startsWith('before')
    ? minuteOfDay(now) < event * 60
    : minuteOfDay(now) >= event * 60
}

/**
 * Compares the value of a device with the value in a routine. Routines store the options of an
 * enumeration as text, so `==` and `!=` compare both values as text.
 */
export function matchesValue(
  value: unknown,
  operator: string | undefined,
  expectedValue: unknown,
): boolean {
  switch (operator) {
    case '==':
      return String(value) === String(expectedValue)
    case '!=':
      return String(value) !== String(expectedValue)
    case '>':
      return Number(value) > Number(expectedValue)
    case '<':
      return Number(value) < Number(expectedValue)
    case '>=':
      return Number(value) >= Number(expectedValue)
    default:
      return operator === '<=' && Number(value) <= Number(expectedValue)
  }
}
