// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest'
import { firstDayOf } from '@/organiser/calendar/days'
import { occurrencesIn } from './occurrences'

afterEach(() => vi.unstubAllEnvs())

test('an all-day event repeats on the user’s weekday, whatever the hub’s time zone is', () => {
  // The series ends at midnight of Saturday, 8 November, and the occurrence on that day must still
  // be included.
  const event = {
    id: 'market',
    calendarId: 'family',
    title: 'Market',
    allDay: true,
    recurrence: 'FREQ=WEEKLY;INTERVAL=1;BYDAY=SA;UNTIL=20251108T000000Z',
  }
  const range = [new Date('2025-10-01'), new Date('2025-12-01')] as const
  // The dates span the end of summer time in Ljubljana and Los Angeles, where local midnight then
  // shifts by an hour in UTC.
  for (const hubZone of ['UTC', 'Europe/Ljubljana', 'America/Los_Angeles', 'Pacific/Auckland']) {
    // Midnight of Saturday, 18 October, in Ljubljana, in Los Angeles and in Auckland.
    for (const startAt of [
      '2025-10-17T22:00:00.000Z',
      '2025-10-18T07:00:00.000Z',
      '2025-10-17T11:00:00.000Z',
    ]) {
      // The hub's zone is looked up during each call, so it has to be set before `occurrencesIn`
      // runs.
      vi.stubEnv('TZ', hubZone)
      const occurrences = occurrencesIn({ ...event, startAt }, ...range)
      expect(
        occurrences.map((item) => firstDayOf(item.startAt)),
        `${hubZone} ${startAt}`,
      ).toEqual(['2025-10-18', '2025-10-25', '2025-11-01', '2025-11-08'])
      // Leaving out the second of the four occurrences must keep the other three.
      const moved = [occurrences[1]!.startAt]
      expect(occurrencesIn({ ...event, startAt, moved }, ...range)).toHaveLength(3)
    }
  }
})
