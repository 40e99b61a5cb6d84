import { computed, ref, watch } from 'vue'
import { isSameValue } from '@/core/mergeOwnChanges'
import { beginEdit } from '@/core/useRecordForm'
import {
  buildRecurrenceRule,
  daysAfterMove,
  noRepeat,
  parseRuleForForm,
  ruleAfterMove,
} from '../recurrence'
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
type MergeFields = ReturnType<typeof mergeFieldsOf>

/**
 * Returns the request's body. If the user hasn't changed the times, the event's own timestamps are
 * sent, because the form would drop details such as seconds. Throws an error for the user if the
 * event would repeat only until a day before its start: it would then have no date left, and nobody
 * could open it again.
 */
function bodyOf(
  { times, recurrence, ...texts }: MergeFields,
  event: CalendarEvent | null,
): EventBody {
  const [allDay, startDate, startTime, endDate, endTime] = times
  const form = { ...texts, allDay, startDate, startTime, endDate, endTime }
  const body = bodyOfForm(form, recurrence || undefined)
  const oldFields = event && mergeFieldsOf(formOfEvent(event), event.recurrence)
  const hasSameTimes = isSameValue(times, oldFields?.times)
  const lastDay = /UNTIL=(\d{8})/.exec(recurrence)?.[1]
  if (lastDay && startDate.replaceAll('-', '') > lastDay) {
    const isUnchanged = hasSameTimes && recurrence === oldFields?.recurrence
    if (!isUnchanged) throw new Error("The event can't start after its last day.")
  }
  if (!event || !hasSameTimes) return body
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
  const repeat = ref(event ? parseRuleForForm(event.recurrence, form.value.startDate) : noRepeat())

  const serializeForm = () => {
    const { preset, custom } = repeat.value
    return [JSON.stringify(form.value), preset, JSON.stringify(custom)].join('|')
  }
  const snapshot = ref(serializeForm())
  const isChanged = computed(() => serializeForm() !== snapshot.value)

  // The calendars may be loaded after the dialog has opened, and the default one is then
  // preselected. This must not count as a change by the user, otherwise closing the dialog would
  // ask whether to discard it.
  watch(defaultCalendarId, (id) => {
    if (form.value.calendarId) return
    const wasChanged = isChanged.value
    form.value.calendarId = id
    if (!wasChanged) snapshot.value = serializeForm()
  })

  let lastStart = { startDate: form.value.startDate, startTime: form.value.startTime }
  watch(
    () => [form.value.startDate, form.value.startTime] as const,
    ([startDate, startTime]) => {
      // While the user types a date, the field is empty. Move the end only when the start is
      // complete.
      if (!startDate || !startTime) return
      Object.assign(form.value, endAfterMove(form.value, lastStart))
      const { custom } = repeat.value
      custom.byDay = daysAfterMove(custom.byDay, lastStart.startDate, startDate)
      lastStart = { startDate, startTime }
    },
    { flush: 'sync' },
  )

  const initialStart = form.value.startDate
  /**
   * Some rules have details that the fields can't show. Keep such a rule until the user changes the
   * fields.
   */
  function recurrence(): string | undefined {
    const { startDate } = form.value
    const ownRule = event?.recurrence && ruleAfterMove(event.recurrence, initialStart, startDate)
    const isUntouched = ownRule && isSameValue(repeat.value, parseRuleForForm(ownRule, startDate))
    return isUntouched ? ownRule : buildRecurrenceRule(repeat.value, startDate)
  }

  const currentFields = () => mergeFieldsOf(form.value, recurrence())
  const body = () => bodyOf(currentFields(), event)

  const edit =
    event && beginEdit(mergeFieldsOf(formOfEvent(event), event.recurrence), pathOfEvent(event))
  /** The event as the hub last returned it. */
  let hubEvent = event
  /**
   * The last request's body. If the response got lost, `readLatest` uses it to find the event that
   * the hub may have saved anyway.
   */
  let lastBody: EventBody | undefined
  async function readLatest(): Promise<CalendarEvent | undefined> {
    const latestEvent =
      (hubEvent && (await readEventNow(hubEvent))) ??
      (lastBody && (await readChangedEvent(lastBody)))
    hubEvent = latestEvent ?? hubEvent
    return latestEvent
  }

  /**
   * Saves the form by `send`, which gets the event's current id, because moving an event can change
   * its id. For a new event the id is undefined, unless an earlier attempt has created the event
   * after all.
   */
  async function save<R>(send: (body: EventBody, id?: string) => Promise<R>): Promise<R> {
    const ownBody = body()
    if (!edit) {
      const createdEvent = await readLatest()
      lastBody = ownBody
      return send(ownBody, createdEvent?.id)
    }
    const read = async () => {
      const latestEvent = await readLatest()
      return latestEvent && mergeFieldsOf(formOfEvent(latestEvent), latestEvent.recurrence)
    }
    return edit.save(currentFields(), read, (merged) => {
      lastBody = bodyOf(merged, hubEvent)
      return send(lastBody, hubEvent!.id)
    })
  }

  return { form, repeat, isChanged, body, save }
}
