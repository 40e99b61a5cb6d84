/*
 * Checks the cron helpers in both directions: reading an expression as a description, a time or
 * weekdays, and writing a new time or new weekdays into one. Tables of expressions cover lists,
 * ranges and malformed texts. The last test mounts `WeeklyTimeField` and passes each emitted
 * expression back as its prop, as a parent with `v-model` would.
 */
import { mount } from '@vue/test-utils'
import { expect, it, test } from 'vitest'
import {
  cronPresets,
  describeCronExpression,
  isForEveryDay,
  isInvalidSchedule,
  isValidCronExpression,
  ordinal,
  timeOfDay,
  weekdaysOf,
  withTime,
  withWeekdays,
} from './cron'
import WeeklyTimeField from './WeeklyTimeField.vue'

// A preset's label needs an exact match. The leading space in ' 0 8 * * *' prevents that, and it
// also makes the split return six fields, the first one empty, so the result is the custom label.
it.each([
  ['*/10 * * * *', 'Every 10 minutes'],
  ['*/1 * * * *', 'Every 1 minutes'],
  ['0 */3 * * *', 'Every 3 hours'],
  ['0 18 * * 0,6', 'Every Sun, Sat at 6:00 PM'],
  ['5 13 * * 2,4', 'Every Tue, Thu at 1:05 PM'],
  ['30 6 * * 1-5', 'Every 1-5 at 6:30 AM'],
  ['0 8 * 6 1', 'Every Mon at 8:00 AM'],
  ['*/15 8 * * 1', 'Every Mon'],
  ['0 8-18 * * 7', 'Every 7 at 8:00 AM'],
  ['15 0 1 * *', 'Day 1 of every month at 12:15 AM'],
  ['0 12 25 12 *', 'Day 25 of Dec at 12:00 PM'],
  ['0 12 25 dec *', 'Day 25 of dec at 12:00 PM'],
  ['30 * * * *', 'Minute 30 of every hour'],
  ['* 7 * * *', 'Every minute of hour 7'],
  ['* * * 6 *', 'Every minute'],
  ['0 9 * * *', 'Custom: 0 9 * * *'],
  ['0 8 * * *', 'Daily 8 AM'],
  [' 0 8 * * *', 'Custom:  0 8 * * *'],
  ['0 8 * *', 'Custom: 0 8 * *'],
  ['', ''],
])('"%s" reads "%s"', (expression, text) => expect(describeCronExpression(expression)).toBe(text))

test('an expression is valid if it has five fields', () => {
  // The x passes because only the number of fields counts. Extra spaces don't add fields.
  const texts = ['0 8 * * *', '  0  8 * * x ', '0 8 * *', '', ' ', '0 8 * * * *']
  expect(texts.map(isValidCronExpression)).toEqual([true, true, false, false, false, false])
  expect(cronPresets.every(({ expression }) => isValidCronExpression(expression))).toBe(true)
})

test('an invalid schedule is refused, unless the hub already has it', () => {
  // Neither of these has five fields, so they pass only because they are in the stored list.
  const held = ['@sunset', '0 30 23 * * *']
  expect(
    ['23:00', '', '0 23 * * *', ...held].filter((text) => isInvalidSchedule(text, held)),
  ).toEqual(['23:00', ''])
})

test('ordinal numbers have the right ending', () => {
  expect([2, 3, 4, 22].map(ordinal)).toEqual(['2nd', '3rd', '4th', '22th'])
})

// In 5-7 the 7 becomes 0, and the result is in ascending order, so Sunday comes first. An empty
// list can mean every day, but also a weekday field that can't be parsed, such as mon.
it.each([
  ['0 6 * * *', '06:00', []],
  [' 30  05 * * 1,3,5', '05:30', [1, 3, 5]],
  ['15 21 * * 5-7', '21:15', [0, 5, 6]],
  ['0 6,18 * * 1', '', [1]],
  ['0 6 1 * *', '', []],
  ['0 25 * * *', '', []],
  ['0 6 * * mon', '06:00', []],
  ['soon', '', []],
])('"%s" is for %s on the weekdays %j', (expression, time, days) => {
  expect(timeOfDay(expression)).toBe(time)
  expect(weekdaysOf(expression)).toEqual(days)
})

test('changing the time or the weekdays keeps the other fields of a schedule', () => {
  expect(withWeekdays('0 6,18 * * *', [2])).toBe('0 6,18 * * 2')
  expect(withWeekdays('0 6,18 * * 2', [])).toBe('0 6,18 * * *')
  // Seven weekdays are written as `*`, just like none, because both counts are divisible by 7.
  expect(withWeekdays('0 6 * * 1-6', [0, 1, 2, 3, 4, 5, 6])).toBe('0 6 * * *')
  // An expression without five fields is replaced by the default `0 6 * * *` before the change.
  expect(withWeekdays('', [1])).toBe('0 6 * * 1')
  expect(withTime('*/15 * * * 1-5', '07:05')).toBe('5 7 * * 1-5')
  expect(['0 6,18 * * *', '0 6 * * 1', '0 6 1 * *', ''].map(isForEveryDay)).toEqual([
    true,
    false,
    false,
    false,
  ])
})

// Each row has the initial schedule, the indexes of the buttons to click and the expression
// expected after each click. In the first row the 1 for the day of the month is missing from the
// expression while weekdays are selected, so the field has to remember it.
test.each([
  ['0 6 1 * *', [1, 2, 1, 2], ['0 6 * * 1', '0 6 * * 1,2', '0 6 * * 2', '0 6 1 * *']],
  ['0 6 15 * 1', [1], ['0 6 15 * *']],
  ['0 6 * * *', [0, 0], ['0 6 * * 0', '0 6 * * *']],
])(
  'weekdays replace the day of the month, which returns when they are deselected: %s',
  async (from, taps, to) => {
    const field = mount(WeeklyTimeField, {
      props: { modelValue: from },
      global: { mocks: { $t: (key: string) => key } },
    })
    const seen: string[] = []
    for (const day of taps) {
      await field.findAll('fieldset button')[day]!.trigger('click')
      seen.push(field.emitted<[string]>('update:modelValue')!.at(-1)![0])
      await field.setProps({ modelValue: seen.at(-1)! })
    }
    expect(seen).toEqual(to)
  },
)
