import { RRuleTemporal } from 'rrule-temporal'
import { Temporal } from 'temporal-polyfill'
import type { CalendarEvent } from '@/organiser/calendar/types'

export interface StoredEvent extends CalendarEvent {
  /**
   * The original starts of occurrences that a user has moved. The series leaves these occurrences
   * out, because each of them is now an event of its own.
   */
  moved?: string[]
}

type Time = Temporal.ZonedDateTime

export const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text)

/** Parses a time. A date without a time means midnight in the hub's time zone. */
export function timeOf(text: string): Time {
  const zone = Temporal.Now.timeZoneId()
  return isDay(text)
    ? Temporal.PlainDate.from(text).toZonedDateTime(zone)
    : Temporal.Instant.from(text).toZonedDateTimeISO(zone)
}

export const textOf = (time: Time) => time.toInstant().toString()
/**
 * Returns the difference in days and hours rather than in hours alone. Otherwise an event at four
 * o'clock that is moved to another week could end up at five, because a day on which the clocks
 * change doesn't have 24 hours.
 */
export const durationBetween = (one: Time, other: Time) => one.until(other, { largestUnit: 'days' })

export function ruleOf({ startAt, recurrence, moved = [] }: StoredEvent) {
  return new RRuleTemporal({
    // The client sends the last day of a series as midnight, which would leave out the events of
    // that day. So the series ends a second before the next day.
    rruleString: (recurrence ?? '').replace(
      /UNTIL=(\d{4})(\d\d)(\d\d)T000000Z/,
      (_, year, month, day) => {
        const end = timeOf(`${year}-${month}-${day}`).add({ days: 1 }).subtract({ seconds: 1 })
        return `UNTIL=${textOf(end).replace(/[-:]/g, '')}`
      },
    ),
    dtstart: timeOf(startAt),
    exDate: moved.map(timeOf),
  })
}

/** Returns the occurrences of an event in this range: none, one, or several if it repeats. */
export function occurrencesIn(event: StoredEvent, from: Date, to: Date): CalendarEvent[] {
  const { moved: _, ...sentEvent } = event
  const start = timeOf(event.startAt)
  const end = event.endAt ? timeOf(event.endAt) : start
  const length = end.epochMilliseconds - start.epochMilliseconds
  if (!event.recurrence) {
    const isOver =
      end.epochMilliseconds <= from.getTime() && start.epochMilliseconds < from.getTime()
    return isOver || start.epochMilliseconds >= to.getTime() ? [] : [sentEvent]
  }
  return ruleOf(event)
    .between(new Date(from.getTime() - length), to, true)
    .map((time) => {
      const begin = Temporal.ZonedDateTime.from(time.toString())
      return {
        ...sentEvent,
        id: `${event.id}@${textOf(begin)}`,
        startAt: textOf(begin),
        endAt: event.endAt ? textOf(begin.add(durationBetween(start, end))) : null,
      }
    })
}
