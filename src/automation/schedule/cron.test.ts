import { expect, it, test } from 'vitest'
import {
  cronPresets,
  describeCronExpression,
  isValidCronExpression,
  ordinal,
  weeklyExpression,
  weeklyTimeOf,
} from './cron'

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

test('a schedule has five fields, whatever they hold', () => {
  const texts = ['0 8 * * *', '  0  8 * * x ', '0 8 * *', '', ' ', '0 8 * * * *']
  expect(texts.map(isValidCronExpression)).toEqual([true, true, false, false, false, false])
  expect(cronPresets.every(({ expression }) => isValidCronExpression(expression))).toBe(true)
})

test('counts are told as people say them', () => {
  expect([2, 3, 4, 22].map(ordinal)).toEqual(['2nd', '3rd', '4th', '22th'])
})

it.each([
  ['0 6 * * *', '06:00', [0, 1, 2, 3, 4, 5, 6], '0 6 * * *'],
  [' 30  05 * * 1,3,5', '05:30', [1, 3, 5], '30 5 * * 1,3,5'],
  ['15 21 * * 5-7', '21:15', [0, 5, 6], '15 21 * * 0,5,6'],
])('"%s" is a time on some weekdays', (expression, time, days, written) => {
  expect(weeklyTimeOf(expression)).toEqual({ time, days })
  expect(weeklyExpression({ time, days })).toBe(written)
})

test('other schedules are no weekly time, and one without a day is for all of them', () => {
  const others = ['*/15 * * * *', '0 6 1 * *', '0 6 * 6 *', '0 25 * * *', '0 6 * * mon', 'soon', '']
  expect(others.map(weeklyTimeOf)).toEqual(others.map(() => null))
  expect(weeklyExpression({ time: '06:05', days: [] })).toBe('5 6 * * *')
})
