import { parseDate } from './days'

const weekdays = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']

export type RepeatPreset =
  'none' | 'daily' | 'weekly' | 'biweekly' | 'monthly' | 'yearly' | 'weekdays' | 'custom'

export interface CustomRecurrence {
  freq: string
  interval: number
  byDay: string[]
  endType: 'never' | 'on' | 'after'
  until: string
  count: number
}

/**
 * The dialog's fields for a repeated event: a preset, and the custom rule that applies if the
 * preset is "custom".
 */
export interface Repeat {
  preset: RepeatPreset
  custom: CustomRecurrence
}

export const noRepeat = (): Repeat => ({
  preset: 'none',
  custom: { freq: 'WEEKLY', interval: 1, byDay: [], endType: 'never', until: '', count: 1 },
})

/** Returns the weekday of a date, with 0 for Sunday. For an empty text, returns today's weekday. */
export const weekdayOf = (day: string) => (day ? parseDate(day) : new Date()).getDay()

/** Returns the code of a date's weekday, such as `MO`. */
const dayCodeOf = (day: string) => weekdays[weekdayOf(day)]!

/**
 * Returns the weekdays on which an event repeats after its start was moved. If the start's weekday
 * was the only one, the new start's weekday replaces it.
 */
export const daysAfterMove = (days: string[], oldStart: string, newStart: string) =>
  days.join() === dayCodeOf(oldStart) ? [dayCodeOf(newStart)] : days

/** Like `daysAfterMove`, but for a whole rule. */
export const ruleAfterMove = (rule: string, oldStart: string, newStart: string) =>
  rule.replace(
    /BYDAY=([^;]*)/,
    (_, days: string) => `BYDAY=${daysAfterMove(days.split(','), oldStart, newStart).join()}`,
  )

const WORKDAYS = 'MO,TU,WE,TH,FR'

export function buildRecurrenceRule(
  { preset, custom }: Repeat,
  startDate: string,
): string | undefined {
  const day = dayCodeOf(startDate)
  return {
    none: undefined,
    daily: 'FREQ=DAILY;INTERVAL=1',
    weekly: `FREQ=WEEKLY;INTERVAL=1;BYDAY=${day}`,
    biweekly: `FREQ=WEEKLY;INTERVAL=2;BYDAY=${day}`,
    monthly: 'FREQ=MONTHLY;INTERVAL=1',
    yearly: 'FREQ=YEARLY;INTERVAL=1',
    weekdays: `FREQ=DAILY;BYDAY=${WORKDAYS}`,
    custom: customRule(custom),
  }[preset]
}

function customRule({ freq, interval, byDay, endType, until, count }: CustomRecurrence): string {
  const parts = [`FREQ=${freq}`, `INTERVAL=${interval}`]
  if (freq === 'WEEKLY' && byDay.length > 0) parts.push(`BYDAY=${byDay.join(',')}`)
  if (endType === 'on' && until) parts.push(`UNTIL=${until.replaceAll('-', '')}T000000Z`)
  if (endType === 'after') parts.push(`COUNT=${count}`)
  return parts.join(';')
}

export function parseRecurrenceRule(rule: string | null | undefined): Repeat {
  if (!rule) return noRepeat()
  const parts = partsOf(rule)
  const preset = presetOf(parts)
  return { preset, custom: preset === 'custom' ? customOf(parts) : noRepeat().custom }
}

/**
 * Like `parseRecurrenceRule`, but for a form, which must show the whole rule. If a preset would
 * hide a part of the rule, such as its end date, the form shows the custom fields instead.
 */
export function parseRuleForForm(rule: string | null | undefined, startDate: string): Repeat {
  const repeat = parseRecurrenceRule(rule)
  if (!rule || buildRecurrenceRule(repeat, startDate) === rule) return repeat
  const custom: Repeat = { preset: 'custom', custom: customOf(partsOf(rule)) }
  const hasDetails = /BYDAY|UNTIL|COUNT/.test(rule)
  return hasDetails && buildRecurrenceRule(custom, startDate) === rule ? custom : repeat
}

type RuleParts = Record<string, string | undefined>

function partsOf(rule: string): RuleParts {
  const pairs = rule.split(';').map((part) => part.split('='))
  return Object.fromEntries(pairs.filter(([key, value]) => key && value !== undefined)) as RuleParts
}

const daysOf = ({ BYDAY }: RuleParts) => BYDAY?.split(',').filter(Boolean) ?? []
const intervalOf = ({ INTERVAL }: RuleParts) => parseInt(INTERVAL ?? '1', 10)

function presetOf(parts: RuleParts): RepeatPreset {
  const { FREQ } = parts
  const interval = intervalOf(parts)
  const days = daysOf(parts)
  if (FREQ === 'DAILY' && interval === 1 && days.length === 0) return 'daily'
  if (FREQ === 'DAILY' && days.join() === WORKDAYS) return 'weekdays'
  if (FREQ === 'WEEKLY' && interval === 1 && days.length <= 1) return 'weekly'
  if (FREQ === 'WEEKLY' && interval === 2 && days.length <= 1) return 'biweekly'
  if (FREQ === 'MONTHLY' && interval === 1) return 'monthly'
  if (FREQ === 'YEARLY' && interval === 1) return 'yearly'
  return 'custom'
}

function customOf(parts: RuleParts): CustomRecurrence {
  const { FREQ = 'WEEKLY', UNTIL, COUNT } = parts
  return {
    ...noRepeat().custom,
    freq: FREQ,
    interval: intervalOf(parts),
    byDay: daysOf(parts),
    ...(UNTIL
      ? { endType: 'on', until: UNTIL.replace(/^(\d{4})(\d\d)(\d\d).*$/, '$1-$2-$3') }
      : COUNT
        ? { endType: 'after', count: parseInt(COUNT, 10) }
        : {}),
  }
}
