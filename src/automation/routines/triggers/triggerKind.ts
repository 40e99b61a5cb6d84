/*
 * Supplies what an editor needs to create, title, describe and check the triggers of a routine.
 * `triggerKind` bundles these functions, which only read the trigger and keep no state. The
 * description and the check each decide by `triggerType` on their own, so a new type must be added
 * to both; otherwise it is shown as JSON and never counts as complete.
 */
import { describeCronExpression, ordinal } from '../../schedule/cron'
import { hasValue, textOrPlaceholder, valueNameOf, type EntryKind } from '../editor/entryKind'
import type { RoutineTrigger } from '../types'

/**
 * These are complete as soon as the type is chosen, because their settings are optional: no offset
 * means the exact time, and no person means anyone.
 */
const typesWithoutFields = [
  'sunrise',
  'sunset',
  'first_person_arrives',
  'last_person_leaves',
  'any_person_arrives',
  'any_person_leaves',
  'webhook',
]

export const triggerKind: EntryKind<RoutineTrigger> = {
  noun: 'Trigger',
  typeField: 'triggerType',
  // The empty type keeps a new trigger incomplete until the user picks one.
  create: () => ({ triggerType: '', enabled: true, config: {} }),
  icons: {
    time: 'schedule',
    sunrise: 'wb_twilight',
    sunset: 'wb_twilight',
    device_state: 'sensors',
    first_person_arrives: 'person_add',
    any_person_arrives: 'person_add',
    last_person_leaves: 'person_remove',
    any_person_leaves: 'person_remove',
    webhook: 'webhook',
  },
  otherIcon: 'touch_app',
  emptyIcon: 'schedule',
  emptyText: 'Click "Add Trigger" to get started',
  subject: ({ config }) => valueNameOf(config) || scheduleText(config.cronExpression ?? ''),
  describe: describeRoutineTrigger,
  isComplete: isRoutineTriggerComplete,
}

/**
 * Returns the schedule in words. If `describeCronExpression` only repeats the expression, as in
 * "Custom: 5 4 * * *", the text is empty, because the description already shows the expression.
 */
function scheduleText(expression: string) {
  const text = describeCronExpression(expression)
  return text.endsWith(expression) ? '' : text
}

export function describeRoutineTrigger({ triggerType, config, hookId }: RoutineTrigger): string {
  switch (triggerType) {
    case 'time': {
      // With `everyNth` 2, " (every 2nd time)" is appended; 1 or a missing number adds nothing.
      const { cronExpression, everyNth = 1 } = config
      return (
        (cronExpression || 'Not set') + (everyNth > 1 ? ` (every ${ordinal(everyNth)} time)` : '')
      )
    }
    case 'sunrise':
    case 'sunset': {
      // 15 becomes "+15 minutes", and -30 brings its own sign. Zero and anything that isn't a
      // number are falsy here and read as the exact time.
      const offset = Number(config.offsetMinutes ?? 0)
      return offset ? `${offset > 0 ? '+' : ''}${offset} minutes` : 'At exact time'
    }
    case 'device_state':
      return `When ${textOrPlaceholder(config.condition)} ${textOrPlaceholder(config.value)}`
    case 'first_person_arrives':
      return 'When first person arrives home'
    case 'last_person_leaves':
      return 'When last person leaves home'
    case 'any_person_arrives':
      return `When ${config._userName || 'anyone'} arrives`
    case 'any_person_leaves':
      return `When ${config._userName || 'anyone'} leaves`
    case 'webhook':
      return hookId ? 'POST to webhook URL' : 'URL generated on save'
    default:
      return JSON.stringify(config)
  }
}

export function isRoutineTriggerComplete({ triggerType, config }: RoutineTrigger): boolean {
  if (triggerType === 'time') return Boolean(config.cronExpression)
  if (triggerType === 'device_state') {
    // The value is checked with `hasValue` because `false` is a valid value to compare with, and
    // `Boolean` would reject it.
    return Boolean(config.valueId && config.condition) && hasValue(config.value)
  }
  return typesWithoutFields.includes(triggerType)
}
