import { computed, ref, watch } from 'vue'
import { withOwnChanges } from '@/core/ownChanges'
import { buildRecurrenceRule, noRepeat, shownRepeat } from '../recurrence'
import type { CalendarEvent, EventBody } from '../types'
import {
  bodyOfEvent,
  bodyOfForm,
  endAfterMove,
  formOfEvent,
  formOfSelection,
  type EventForm,
  type Selection,
} from './eventForm'

/** The dialog's fields: filled from an event or a selection, and turned into what the hub is told. */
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

  // The list of calendars may arrive after the dialog has opened.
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
      // While a date is being typed there is none.
      if (!startDate || !startTime) return
      Object.assign(form.value, endAfterMove(form.value, start))
      start = { startDate, startTime }
    },
    { flush: 'sync' },
  )

  const initialRepeat = JSON.stringify(repeat.value)
  const initialRule = buildRecurrenceRule(repeat.value, form.value.startDate)
  /** A rule that says more than the fields can show stays as it is until they are touched. */
  function recurrence(): string | undefined {
    const isRicher = event?.recurrence && event.recurrence !== initialRule
    if (isRicher && JSON.stringify(repeat.value) === initialRepeat) return event.recurrence!
    return buildRecurrenceRule(repeat.value, form.value.startDate)
  }

  const timesOf = ({ allDay, startDate, startTime, endDate, endTime }: EventForm) =>
    [allDay, startDate, startTime, endDate, endTime].join('|')
  const initialTimes = timesOf(form.value)
  /**
   * What was changed, and in all else what the hub holds `now`. Whoever changes a title moves nothing,
   * whatever the hub's texts say that the fields can't; begin and end move together.
   */
  function body(now = event): EventBody {
    const changed = bodyOfForm(form.value, recurrence())
    if (!event || !now) return changed
    const times = timesOf(form.value) === initialTimes ? now : changed
    return {
      ...withOwnChanges(bodyOfEvent(now), bodyOfEvent(event), changed),
      startAt: times.startAt,
      endAt: times.endAt ?? undefined,
      allDay: times.allDay,
    }
  }

  return { form, repeat, isChanged, body }
}
