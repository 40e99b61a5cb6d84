import { computed, ref, watch } from 'vue'
import { isSameValue } from '@/core/mergeOwnChanges'
import { beginEdit } from '@/core/useRecordForm'
import { buildRecurrenceRule, noRepeat, shownRepeat } from '../recurrence'
import type { CalendarEvent, EventBody } from '../types'
import {
  bodyOfForm,
  endAfterMove,
  formOfEvent,
  formOfSelection,
  type EventForm,
  type Selection,
} from './eventForm'
import { pathOfEvent, readChangedEvent, readEventNow } from './readEventNow'

/**
 * Splits the form into the parts that are merged one by one with other users' changes. All times
 * together are one part, so that start and end always match.
 */
const mergeFieldsOf = ({ title, ...form }: EventForm, recurrence?: string | null) => {
  const { allDay, startDate, startTime, endDate, endTime, ...texts } = form
  const times = [allDay, startDate, startTime, endDate, endTime] as const
  return { ...texts, title: title.trim(), recurrence: recurrence ?? '', times }
}
type Parts = ReturnType<typeof mergeFieldsOf>

/**
 * Returns the request's body. If the user hasn't changed the times, the event's own timestamps are
 * sent, because the form would drop details such as seconds.
 */
function bodyOf({ times, recurrence, ...texts }: Parts, event: CalendarEvent | null): EventBody {
  const [allDay, startDate, startTime, endDate, endTime] = times
  const form = { ...texts, allDay, startDate, startTime, endDate, endTime }
  const body = bodyOfForm(form, recurrence || undefined)
  if (!event || !isSameValue(times, mergeFieldsOf(formOfEvent(event)).times)) return body
  return { ...body, startAt: event.startAt, endAt: event.endAt ?? undefined, allDay: event.allDay }
}

/**
 * The form of the event dialog: fills its fields from an event or a selected time, and saves them.
 */
export function useEventForm(
  event: CalendarEvent | null,
  selection: Partial<Selection>,
  defaultCalendarId: () => string,
) {
  const form = ref(event ? formOfEvent(event) : formOfSelection(selection, defaultCalendarId()))
  const repeat = ref(event ? shownRepeat(event.recurrence, form.value.startDate) : noRepeat())

  const text = () => {
    const { preset, custom } = repeat.value
    return [JSON.stringify(form.value), preset, JSON.stringify(custom)].join('|')
  }
  const snapshot = ref(text())
  const isChanged = computed(() => text() !== snapshot.value)

  // The calendars may be loaded after the dialog has opened. Choosing the default one then doesn't
  // count as a change by the user.
  watch(defaultCalendarId, (id) => {
    if (form.value.calendarId) return
    const wasChanged = isChanged.value
    form.value.calendarId = id
    if (!wasChanged) snapshot.value = text()
  })

  let start = { startDate: form.value.startDate, startTime: form.value.startTime }
  watch(
    () => [form.value.startDate, form.value.startTime] as const,
    ([startDate, startTime]) => {
      // The fields are empty while the user types a date.
      if (!startDate || !startTime) return
      Object.assign(form.value, endAfterMove(form.value, start))
      start = { startDate, startTime }
    },
    { flush: 'sync' },
  )

  const initialRepeat = JSON.stringify(repeat.value)
  const initialRule = buildRecurrenceRule(repeat.value, form.value.startDate)
  /**
   * Some rules have details that the fields can't show. Keep such a rule until the user changes the
   * fields.
   */
  function recurrence(): string | undefined {
    const isRicher = event?.recurrence && event.recurrence !== initialRule
    if (isRicher && JSON.stringify(repeat.value) === initialRepeat) return event.recurrence!
    return buildRecurrenceRule(repeat.value, form.value.startDate)
  }

  const shown = () => mergeFieldsOf(form.value, recurrence())
  const body = () => bodyOf(shown(), event)

  const edit =
    event && beginEdit(mergeFieldsOf(formOfEvent(event), event.recurrence), pathOfEvent(event))
  /** The event as the hub last returned it. */
  let now = event
  /** The last request's body. If its response got lost, the hub may have saved it anyway. */
  let lastBody: EventBody | undefined
  async function readLatest(): Promise<CalendarEvent | undefined> {
    const held =
      (now && (await readEventNow(now))) ?? (lastBody && (await readChangedEvent(lastBody)))
    now = held ?? now
    return held
  }

  /**
   * `send` gets the event's current id, which can change when it is moved, or undefined for a new
   * event.
   */
  async function save<R>(send: (body: EventBody, id?: string) => Promise<R>): Promise<R> {
    const own = body()
    if (!edit) {
      const made = await readLatest()
      lastBody = own
      return send(own, made?.id)
    }
    const read = async () => {
      const held = await readLatest()
      return held && mergeFieldsOf(formOfEvent(held), held.recurrence)
    }
    return edit.save(shown(), read, (merged) => {
      lastBody = bodyOf(merged, now)
      return send(lastBody, now!.id)
    })
  }

  return { form, repeat, isChanged, body, save }
}
