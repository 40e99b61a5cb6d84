import { computed, ref, watch } from 'vue'
import { saysSame } from '@/core/ownChanges'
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

/** A form as it is merged with what others saved: begin and end move together. */
const partsOf = ({ title, ...form }: EventForm, recurrence?: string | null) => {
  const { allDay, startDate, startTime, endDate, endTime, ...texts } = form
  const times = [allDay, startDate, startTime, endDate, endTime] as const
  return { ...texts, title: title.trim(), recurrence: recurrence ?? '', times }
}
type Parts = ReturnType<typeof partsOf>

/** Whoever changes a title moves nothing, whatever the texts of the event say that the fields can't. */
function bodyOf({ times, recurrence, ...texts }: Parts, event: CalendarEvent | null): EventBody {
  const [allDay, startDate, startTime, endDate, endTime] = times
  const form = { ...texts, allDay, startDate, startTime, endDate, endTime }
  const body = bodyOfForm(form, recurrence || undefined)
  if (!event || !saysSame(times, partsOf(formOfEvent(event)).times)) return body
  return { ...body, startAt: event.startAt, endAt: event.endAt ?? undefined, allDay: event.allDay }
}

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

  const shown = () => partsOf(form.value, recurrence())
  const body = () => bodyOf(shown(), event)

  const edit = event && beginEdit(partsOf(formOfEvent(event), event.recurrence), pathOfEvent(event))
  /** As the hub was last seen to hold it. */
  let now = event
  /** What was sent last: the hub may have taken it, and its answer got lost. */
  let sent: EventBody | undefined
  async function readHeld(): Promise<CalendarEvent | undefined> {
    const held = (now && (await readEventNow(now))) ?? (sent && (await readChangedEvent(sent)))
    now = held ?? now
    return held
  }

  /** `send` is handed the id that the event has by now, or none for a new one. */
  async function save<R>(send: (body: EventBody, id?: string) => Promise<R>): Promise<R> {
    const own = body()
    if (!edit) {
      const made = await readHeld()
      sent = own
      return send(own, made?.id)
    }
    const read = async () => {
      const held = await readHeld()
      return held && partsOf(formOfEvent(held), held.recurrence)
    }
    return edit.save(shown(), read, (merged) => {
      sent = bodyOf(merged, now)
      return send(sent, now!.id)
    })
  }

  return { form, repeat, isChanged, body, save }
}
