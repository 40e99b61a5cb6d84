/*
 * Checks the conversions behind the reminder form and the text of a timer's duration. The expected
 * values don't depend on the time zone: a local time is compared with a local time, and a UTC time
 * is converted to the form and back.
 */
import { describe, expect, it } from 'vitest'
import { reminderFieldsOf, reminderFormOf } from './reminders/reminderForm'
import { formatDuration } from './timers/formatDuration'
import type { Reminder } from './types'

describe('the form of a reminder', () => {
  it('starts with the time in half an hour, also around midnight', () => {
    const { date, time } = reminderFormOf(null, new Date('2026-12-31T23:50:45'))
    expect([date, time]).toEqual(['2027-01-01', '00:20'])
  })

  it('sends the time in UTC, leaves out empty fields, and requires a title and a time', () => {
    const form = reminderFormOf({
      id: 'r',
      title: ' Bins ',
      remindAt: '2026-03-05T14:30:20.000Z',
      recurrence: 'FREQ=YEARLY',
      sound: 'bell',
      completed: false,
    } satisfies Reminder)
    // The form holds no seconds, so `14:30:20` comes back as `14:30:00`.
    expect(reminderFieldsOf(form)).toEqual({
      title: 'Bins',
      remindAt: '2026-03-05T14:30:00.000Z',
      recurrence: 'FREQ=YEARLY',
      sound: 'bell',
    })
    expect(reminderFieldsOf({ ...form, title: '  ' })).toBeNull()
    expect(reminderFieldsOf({ ...form, time: '' })).toBeNull()
  })
})

it.each([
  [3725, '1:02:05'],
  [59, '00:59'],
  [300, '05:00'],
])('%i seconds are shown as %s', (seconds, text) => expect(formatDuration(seconds)).toBe(text))
