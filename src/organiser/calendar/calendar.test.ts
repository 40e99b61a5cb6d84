/*
 * Checks how calendar events are converted between the hub's format, the fields of the event
 * dialog and the entries of the calendar view. The tests cover recurrence rules in both
 * directions, the days of all-day events in several time zones, and what is sent when an event is
 * moved or saved. Most conversions are called directly; `useEventForm` runs inside an effect
 * scope, because there is no component that would stop its effects. Expected timestamps are
 * computed in the current time zone, so the tests don't depend on the machine's zone.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref } from 'vue'
import { contrastTextColor } from './colors'
import { localStartOf, lastDayOf, firstDayOf, shiftDay } from './days'
import { eventEntry } from './entries'
import { bodyOfForm, endAfterMove, formOfEvent, formOfSelection } from './event/eventForm'
import RepeatFields from './event/RepeatFields.vue'
import { useEventForm } from './event/useEventForm'
import {
  buildRecurrenceRule,
  noRepeat,
  parseRecurrenceRule,
  parseRuleForForm,
  type CustomRecurrence,
  type RepeatPreset,
} from './recurrence'
import type { CalendarEvent } from './types'

/**
 * This date really is a Wednesday. The expected `BYDAY=WE` follows from it, so another date would
 * need other rules.
 */
const WEDNESDAY = '2025-06-04'
/**
 * Fills in the dialog's defaults, such as weekly with an interval of 1, so that a case names only
 * the fields that differ.
 */
const customRule = (fields: Partial<CustomRecurrence>) => ({ ...noRepeat().custom, ...fields })
/**
 * A text with a time but without an offset is read as local time. The result therefore depends on
 * the zone that is set at the moment of the call.
 */
const localTimestamp = (text: string) => new Date(text).toISOString()

test('the dialog’s fields are converted to a recurrence rule', () => {
  // The weekly presets take their weekday from the start date. The preset for weekdays is the only
  // repeating one that is written without an interval.
  const cases: [RepeatPreset, string | undefined][] = [
    ['none', undefined],
    ['daily', 'FREQ=DAILY;INTERVAL=1'],
    ['weekly', 'FREQ=WEEKLY;INTERVAL=1;BYDAY=WE'],
    ['biweekly', 'FREQ=WEEKLY;INTERVAL=2;BYDAY=WE'],
    ['monthly', 'FREQ=MONTHLY;INTERVAL=1'],
    ['yearly', 'FREQ=YEARLY;INTERVAL=1'],
    ['weekdays', 'FREQ=DAILY;BYDAY=MO,TU,WE,TH,FR'],
  ]
  for (const [preset, rule] of cases) {
    expect(buildRecurrenceRule({ ...noRepeat(), preset }, WEDNESDAY)).toBe(rule)
  }

  // The chosen weekdays keep their order and are written only for weekly rules, so the monthly
  // case loses its `MO`. An end of type 'on' without a date adds no `UNTIL`.
  const customs: [Partial<CustomRecurrence>, string][] = [
    [
      { interval: 3, byDay: ['FR', 'MO'], endType: 'on', until: '2025-06-30' },
      'FREQ=WEEKLY;INTERVAL=3;BYDAY=FR,MO;UNTIL=20250630T000000Z',
    ],
    [{ freq: 'MONTHLY', byDay: ['MO'] }, 'FREQ=MONTHLY;INTERVAL=1'],
    [{ freq: 'DAILY', interval: 4, endType: 'after', count: 10 }, 'FREQ=DAILY;INTERVAL=4;COUNT=10'],
    [{ freq: 'DAILY', interval: 4, endType: 'on' }, 'FREQ=DAILY;INTERVAL=4'],
  ]
  for (const [fields, rule] of customs) {
    const repeat = { preset: 'custom' as const, custom: customRule(fields) }
    expect(buildRecurrenceRule(repeat, WEDNESDAY)).toBe(rule)
  }
})

test('a recurrence rule is converted to the dialog’s fields', () => {
  // A rule becomes a preset only if the preset can express it: daily on MO and WE is custom, while
  // daily on all five weekdays is a preset. Unreadable parts are skipped, and the readable
  // interval next to them still counts.
  const cases: [string, RepeatPreset, Partial<CustomRecurrence>?][] = [
    ['', 'none'],
    ['FREQ=DAILY;BYDAY=MO,TU,WE,TH,FR', 'weekdays'],
    ['FREQ=WEEKLY;INTERVAL=2;BYDAY=TH', 'biweekly'],
    ['FREQ=WEEKLY;INTERVAL=1', 'weekly'],
    ['FREQ=DAILY;BYDAY=MO,WE', 'custom', { freq: 'DAILY', byDay: ['MO', 'WE'] }],
    ['nonsense;=1;INTERVAL=2', 'custom', { interval: 2 }],
    [
      'FREQ=WEEKLY;INTERVAL=3;BYDAY=FR,MO;UNTIL=20250630T000000Z',
      'custom',
      { interval: 3, byDay: ['FR', 'MO'], endType: 'on', until: '2025-06-30' },
    ],
    [
      'FREQ=MONTHLY;INTERVAL=2;COUNT=5',
      'custom',
      { freq: 'MONTHLY', interval: 2, endType: 'after', count: 5 },
    ],
  ]
  // For presets the custom fields must stay at their defaults. The biweekly rule, for example,
  // doesn't put its interval of 2 there.
  for (const [rule, preset, fields = {}] of cases) {
    expect(parseRecurrenceRule(rule), rule).toEqual({ preset, custom: customRule(fields) })
  }
})

test('a rule with an end or another weekday is shown as a custom rule, not as a preset', () => {
  // Presets have no field for an end. Shown as plain 'weekly', the rule would lose its last day
  // when it is built again.
  const ending = 'FREQ=WEEKLY;INTERVAL=1;BYDAY=WE;UNTIL=20250630T000000Z'
  expect(parseRuleForForm(ending, WEDNESDAY).custom).toMatchObject({ endType: 'on', byDay: ['WE'] })
  // The preset 'weekly' would be built with the weekday of the start date, here WE, so a rule for
  // FR can't be shown as that preset.
  expect(parseRuleForForm('FREQ=WEEKLY;INTERVAL=1;BYDAY=FR', WEDNESDAY).preset).toBe('custom')
  expect(parseRuleForForm('FREQ=WEEKLY;INTERVAL=1;BYDAY=WE', WEDNESDAY).preset).toBe('weekly')
  // Without `BYDAY` a weekly rule repeats on the weekday of its start, which is what the preset
  // means.
  expect(parseRuleForForm('FREQ=WEEKLY;INTERVAL=1', WEDNESDAY).preset).toBe('weekly')
  expect(parseRuleForForm('FREQ=MONTHLY;INTERVAL=1;BYDAY=1MO', WEDNESDAY).preset).toBe('monthly')
})

test('an all-day event has the same days in every format in which it can be stored', () => {
  // Each case holds the start, the end, and the expected first and last day. An end that is a
  // plain date is exclusive: 7 June means that 6 June is the last day. If there is no end, or it
  // equals the start, the event lasts one day.
  const cases: [string, string | null, string, string][] = [
    // The first three cases are the same event from 4 to 6 June. The event dialog sends the first
    // format and the calendar view the second. Some hubs store the second format as the third.
    [
      localTimestamp('2025-06-04T00:00'),
      localTimestamp('2025-06-06T23:59:59'),
      '2025-06-04',
      '2025-06-06',
    ],
    ['2025-06-04', '2025-06-07', '2025-06-04', '2025-06-06'],
    ['2025-06-04T00:00:00.000Z', '2025-06-07T00:00:00.000Z', '2025-06-04', '2025-06-06'],
    [localTimestamp('2025-06-04T00:00'), null, '2025-06-04', '2025-06-04'],
    ['2025-06-04', '2025-06-04', '2025-06-04', '2025-06-04'],
  ]
  for (const [startAt, endAt, first, last] of cases) {
    expect([firstDayOf(startAt), lastDayOf(startAt, endAt)]).toEqual([first, last])
  }
  const event = { id: 'a', calendarId: 'b', title: 'Trip', allDay: true }
  // The calendar view also expects an exclusive end, so the entry ends on 7 June although the last
  // day is the 6th. Without a second argument that could supply a colour, the entry gets the
  // default one.
  expect(
    eventEntry({ ...event, startAt: '2025-06-04', endAt: '2025-06-07' }, undefined),
  ).toMatchObject({ start: '2025-06-04', end: '2025-06-07', color: '#4285F4' })
})

test('an all-day event keeps its day if it was saved in another time zone', () => {
  // Each case holds the start, the end and the expected last day; the first day is 12 December in
  // all of them. In Tokyo, for example, 15:00 UTC on the 11th is already midnight of the 12th, and
  // 14:59:59 UTC on the 13th is the end of the 13th.
  const spans: [string, string | null, string][] = [
    // The first three events were saved in Ljubljana, Tokyo and Los Angeles. They last from local
    // midnight to 23:59:59.
    ['2025-12-11T23:00:00.000Z', '2025-12-12T22:59:59.000Z', '2025-12-12'],
    ['2025-12-11T15:00:00.000Z', '2025-12-13T14:59:59.000Z', '2025-12-13'],
    ['2025-12-12T08:00:00.000Z', '2025-12-13T07:59:59.000Z', '2025-12-12'],
    ['2025-12-12', '2025-12-14', '2025-12-13'],
    ['2025-12-12T00:00:00.000Z', null, '2025-12-12'],
  ]
  const zones = ['Europe/Ljubljana', 'America/Sao_Paulo', 'Europe/London', 'Pacific/Auckland']
  for (const zone of zones) {
    // Node applies a change of `TZ` to the dates that are used afterwards, so the zone must be set
    // before anything is computed for it.
    vi.stubEnv('TZ', zone)
    for (const [startAt, endAt, last] of spans) {
      expect([firstDayOf(startAt), lastDayOf(startAt, endAt)], zone).toEqual(['2025-12-12', last])
      const event = { id: 'a', calendarId: 'b', title: 'Trip', allDay: true, startAt, endAt }
      expect(localStartOf(event)).toEqual(new Date('2025-12-12T00:00'))
      const scope = effectScope()
      const { form, body } = scope.run(() => useEventForm(event, {}, () => ''))!
      form.value.title = 'Bled'
      // Only the title was changed, so the stored timestamps must be sent back as they were. Built
      // again from the form, they would become midnight in the current zone instead of the zone in
      // which the event was saved.
      expect(body()).toMatchObject({ title: 'Bled', startAt, endAt: endAt ?? undefined })
      form.value.startDate = '2025-12-20'
      // Once the user picks another day, the start is written anew as local midnight of the
      // current zone.
      expect(body().startAt).toBe(localTimestamp('2025-12-20T00:00'))
      scope.stop()
    }
  }
  // Otherwise the following tests would run in the last zone of the list.
  vi.unstubAllEnvs()
})

test('an all-day event has the same days in every time zone', () => {
  const zones = [
    'Pacific/Honolulu',
    'America/Havana',
    'America/St_Johns',
    'Europe/Ljubljana',
    'Asia/Kolkata',
    'Pacific/Chatham',
  ]
  // In Havana, midnight doesn't exist on 9 March and exists twice on 2 November.
  const days = ['2025-01-15', '2025-07-15', '2025-03-09', '2025-11-02']
  // Saves an event of two days, the given one and the next, as the dialog would in the current
  // zone.
  const save = (day: string) => {
    const form = formOfSelection({ startAt: day, allDay: true }, 'family')
    return bodyOfForm({ ...form, endDate: shiftDay(day, 1) }, undefined)
  }
  for (const home of zones) {
    for (const day of days) {
      // Has to be set again for each day, because the loop below leaves the last zone of the list
      // behind.
      vi.stubEnv('TZ', home)
      const { startAt, endAt } = save(day)
      for (const zone of zones) {
        vi.stubEnv('TZ', zone)
        // The event was saved in `home` and is read in `zone`. With 6 zones and 4 days this makes
        // 144 combinations, including the change of the clocks in Havana.
        const seenDays = [firstDayOf(startAt), lastDayOf(startAt, endAt)]
        expect(seenDays, `${home} from ${zone}`).toEqual([day, shiftDay(day, 1)])
      }
    }
  }
  vi.unstubAllEnvs()
})

test('the text colour contrasts with the background', () => {
  // The limit lies between the first two colours: #4285F4 has a luminance of about 0.49 and gets
  // white text, #FF5722 has about 0.51 and gets dark text. Empty text and null give NaN, which
  // isn't above the limit, so they get white.
  const texts = ['#4285F4', '#FF5722', '#fff', '', null].map(contrastTextColor)
  expect(texts).toEqual(['#ffffff', '#1a1a1a', '#ffffff', '#ffffff', '#ffffff'])
})

test('a new event has the selected day, and its end moves with its start', () => {
  const form = formOfSelection(
    { startAt: '2025-06-04', endAt: '2025-06-05', allDay: true },
    'family',
  )
  // The selection's end is exclusive, but the form shows the last day itself, so 5 June becomes 4
  // June.
  expect([form.startDate, form.endDate]).toEqual(['2025-06-04', '2025-06-04'])

  // Only the start is changed here; the end stays on 4 June. `endAfterMove` gets the new form
  // first and the old one second, and moves the end by the same 6 days.
  const moved = { ...form, startDate: '2025-06-10' }
  expect(endAfterMove(moved, form).endDate).toBe('2025-06-10')
  // If the end date is before the start date, the event ends on its first day.
  expect(bodyOfForm({ ...moved, title: ' Trip ' }, undefined)).toEqual({
    title: 'Trip',
    calendarId: 'family',
    startAt: localTimestamp('2025-06-10T00:00'),
    endAt: localTimestamp('2025-06-10T23:59:59'),
    allDay: true,
  })

  // The dialog opens with an end an hour from now, which can be on the next day.
  const beforeMidnight = { startAt: '2025-06-04T23:20', endAt: '2025-06-05T00:20' }
  // The selection ends at 00:20 on 5 June. Once it is switched to all-day, these 20 minutes must
  // not add a second day.
  const allDay = { ...formOfSelection(beforeMidnight, 'family'), allDay: true }
  expect(bodyOfForm(allDay, undefined).endAt).toBe(localTimestamp('2025-06-04T23:59:59'))

  const late = { ...form, allDay: false, startTime: '22:00', endTime: '23:30' }
  const later = { ...late, startDate: '2025-06-05', startTime: '23:00' }
  // The event lasts 90 minutes. Starting at 23:00 on 5 June, it ends at 00:30 on the next day, so
  // the end date has to move as well.
  expect(endAfterMove(later, late)).toEqual({ endDate: '2025-06-06', endTime: '00:30' })
  // On the same day 21:00 lies before the start at 22:00 and is refused. A start time is required
  // too, but the end time is optional: if it is empty, `endAt` is left out.
  expect(() => bodyOfForm({ ...late, endTime: '21:00' }, undefined)).toThrow('end before')
  expect(() => bodyOfForm({ ...late, startTime: '' }, undefined)).toThrow('when the event starts')
  expect(bodyOfForm({ ...late, endTime: '' }, undefined)).not.toHaveProperty('endAt')
})

test('saving an event without changes keeps its times', () => {
  const event: CalendarEvent = {
    id: 'trip',
    calendarId: 'family',
    title: 'Trip',
    startAt: localTimestamp('2025-06-04T00:00'),
    endAt: localTimestamp('2025-06-06T23:59:59'),
    allDay: true,
    location: 'Bled',
  }
  // The id isn't part of the body. All the other fields must survive the way into the form and
  // back.
  const { id: _, ...fields } = event
  expect(bodyOfForm(formOfEvent(event), undefined)).toEqual(fields)
})

test('a rule with details that the dialog can’t show is kept until its fields are changed', () => {
  const event: CalendarEvent = {
    id: 'book-club',
    calendarId: 'anna',
    title: 'Book club',
    startAt: localTimestamp('2025-06-02T19:00'),
    allDay: false,
    recurrence: 'FREQ=MONTHLY;INTERVAL=1;BYDAY=1MO;WKST=MO',
  }
  const scope = effectScope()
  const { form, repeat, isChanged, body } = scope.run(() => useEventForm(event, {}, () => ''))!
  // The rule is shown in simplified form, but opening the dialog must not count as a change.
  expect(isChanged.value).toBe(false)
  form.value.title = 'Books'
  // The repeat fields weren't touched, so the stored rule is sent as it is, including `1MO` and
  // `WKST`, for which the dialog has no fields.
  expect(body()).toMatchObject({ title: 'Books', recurrence: event.recurrence })
  repeat.value.preset = 'weekly'
  // From now on the rule is built from the fields, so the details are gone. The weekday is MO
  // because 2 June 2025 is a Monday.
  expect(body().recurrence).toBe('FREQ=WEEKLY;INTERVAL=1;BYDAY=MO')
  // The rule's weekday changes with the event's date.
  form.value.startDate = '2025-06-06'
  expect(body().recurrence).toBe('FREQ=WEEKLY;INTERVAL=1;BYDAY=FR')
  scope.stop()
})

test('a repeating event that is moved repeats on its new weekday, but not past its last day', () => {
  // Serves both as a marker in the cases and as the text that the error message must contain.
  const tooLate = "can't start after its last day"
  // The event starts on a Wednesday. Only a rule whose single weekday is WE follows the move, and
  // its other parts stay unchanged. In the case with `BYDAY=MO` the weekday never matched the
  // start, so it is kept. Starting on the last day itself, 30 June, is allowed; 1 July is refused.
  const cases: [rule: string, newStart: string, expected: string][] = [
    ['FREQ=WEEKLY;BYDAY=WE', '2025-06-06', 'FREQ=WEEKLY;BYDAY=FR'],
    [
      'FREQ=WEEKLY;INTERVAL=3;BYDAY=WE;WKST=MO',
      '2025-06-06',
      'FREQ=WEEKLY;INTERVAL=3;BYDAY=FR;WKST=MO',
    ],
    [
      'FREQ=WEEKLY;INTERVAL=1;BYDAY=WE;UNTIL=20250630T000000Z',
      '2025-06-30',
      'FREQ=WEEKLY;INTERVAL=1;BYDAY=MO;UNTIL=20250630T000000Z',
    ],
    ['FREQ=WEEKLY;INTERVAL=1;BYDAY=WE;UNTIL=20250630T000000Z', '2025-07-01', tooLate],
    // An event that repeats on other days, too, keeps them.
    ['FREQ=WEEKLY;BYDAY=MO,WE', '2025-06-06', 'FREQ=WEEKLY;BYDAY=MO,WE'],
    ['FREQ=WEEKLY;BYDAY=MO', '2025-06-06', 'FREQ=WEEKLY;BYDAY=MO'],
    // Another client has saved this event: it can still be renamed.
    ['FREQ=DAILY;UNTIL=20250601T000000Z', WEDNESDAY, 'FREQ=DAILY;UNTIL=20250601T000000Z'],
  ]
  for (const [recurrence, newStart, expected] of cases) {
    const startAt = localTimestamp(`${WEDNESDAY}T19:00`)
    const event = { id: 'a', calendarId: 'b', title: 'Choir', startAt, allDay: false, recurrence }
    const scope = effectScope()
    const { form, body } = scope.run(() => useEventForm(event, {}, () => ''))!
    form.value.startDate = newStart
    // `body` is passed without calling it, because `toThrow` has to call it to catch the error.
    if (expected === tooLate) expect(body, recurrence).toThrow(tooLate)
    else expect(body().recurrence).toBe(expected)
    scope.stop()
  }
})

test('an event takes place at least once', async () => {
  // The fields and the rule share this object. The test handles no update events, so it sees the
  // input only because the component writes into the object itself.
  const repeat = reactive({ preset: 'custom' as const, custom: customRule({ endType: 'after' }) })
  const fields = mount(RepeatFields, { props: { startDate: WEDNESDAY, modelValue: repeat } })
  // A 0 in the number fields must become 1, both for the interval and for the count.
  for (const field of fields.findAll('[inputmode=decimal]')) await field.setValue('0')
  expect(buildRecurrenceRule(repeat, WEDNESDAY)).toBe('FREQ=WEEKLY;INTERVAL=1;COUNT=1')
})

test('preselecting the calendar after it was loaded doesn’t count as a change by the user', async () => {
  // Empty at first, as if the calendars weren't loaded yet. The form gets a function instead of a
  // value, so it can notice the later id.
  const id = ref('')
  const scope = effectScope()
  const { form, isChanged } = scope.run(() => useEventForm(null, {}, () => id.value))!
  id.value = 'anna'
  // Vue runs watchers after the current code, so the form has the new id only after this tick.
  await nextTick()
  expect([form.value.calendarId, isChanged.value]).toEqual(['anna', false])
  scope.stop()
})
