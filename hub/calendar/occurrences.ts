import { RRuleTemporal } from 'rrule-temporal'
import { Temporal } from 'temporal-polyfill'
import { firstDayOf } from '@/organiser/calendar/days'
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

/** Parses a time. A date without a time means midnight in `zone`, by default the hub's time zone. */
export function timeOf(text: string, zone = Temporal.Now.timeZoneId()): Time {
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

/**
 * Returns the time zone in which an event repeats, or undefined for the hub's. An all-day event
 * begins at midnight in the user's time zone, which for the hub can still be the day before. So it
 * repeats in a time zone where it begins at midnight, otherwise it would get the wrong weekday.
 */
function zoneOf({ startAt, allDay }: StoredEvent): string | undefined {
  const start = timeOf(startAt)
  if (!allDay || start.equals(start.startOfDay())) return undefined
  const offset = Date.parse(firstDayOf(startAt)) - start.epochMilliseconds
  return (offset < 0 ? '-' : '+') + new Date(Math.abs(offset)).toISOString().slice(11, 16)
}

export function ruleOf(event: StoredEvent) {
  const { startAt, recurrence, moved = [] } = event
  const zone = zoneOf(event)
  return new RRuleTemporal({
    // The client sends the last day of a series as midnight, which would leave out the events of
    // that day. So the series ends a second before the next day.
    rruleString: (recurrence ?? '').replace(
      /UNTIL=(\d{4})(\d\d)(\d\d)T000000Z/,
      (_, year, month, day) => {
        const end = timeOf(`${year}-${month}-${day}`, zone)
          .add({ days: 1 })
          .subtract({ seconds: 1 })
        return `UNTIL=${textOf(end).replace(/[-:]/g, '')}`
      },
    ),
    dtstart: timeOf(startAt, zone),
    exDate: moved.map((time) => timeOf(time, zone)),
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
