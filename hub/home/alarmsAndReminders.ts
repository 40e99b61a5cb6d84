/*
 * Supplies the alarms and reminders of the sample home. Each call builds new objects, so one hub
 * can change its entries without affecting another. Alarms have fixed clock times, while reminders
 * are placed relative to the moment of the call and so never go stale.
 */
import type { Alarm, Reminder } from '@/automation/timekeeping/types'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

export const alarmsOfHome = (): Alarm[] => [
  {
    id: 'school-days',
    label: 'Good morning, Anna',
    time: '06:45',
    daysOfWeek: [1, 2, 3, 4, 5],
    sound: 'gentle-chime',
    snoozeDuration: 10,
    enabled: true,
  },
  {
    id: 'market-day',
    label: 'Market day',
    time: '08:15',
    daysOfWeek: [6],
    sound: 'marimba',
    snoozeDuration: 15,
    enabled: true,
  },
  {
    id: 'early-train',
    label: 'Early train to Vienna',
    time: '04:50',
    daysOfWeek: [],
    sound: 'classic-alarm',
    snoozeDuration: 5,
    enabled: false,
  },
]

export function remindersOfHome(): Reminder[] {
  const at = (ms: number) => new Date(Date.now() + ms).toISOString()
  // Sets a full hour in local time and returns it in UTC. `tomorrowAt(19)` is tomorrow at 19:00,
  // and `tomorrowAt(15, 3)` is 15:00 in three days.
  const tomorrowAt = (hour: number, days = 1) => {
    const date = new Date(Date.now() + days * DAY)
    date.setHours(hour, 0, 0, 0)
    return date.toISOString()
  }
  return [
    {
      id: 'bread',
      title: 'Fold the bread dough',
      description: 'Twice, then back under the cloth',
      remindAt: at(25 * MINUTE),
      sound: 'bell',
      completed: false,
    },
    {
      id: 'recycling',
      title: 'Put the recycling out',
      description: 'Paper and glass',
      remindAt: tomorrowAt(19),
      recurrence: 'FREQ=WEEKLY',
      sound: 'marimba',
      completed: false,
    },
    {
      id: 'dentist',
      title: 'Dentist, Jonas',
      remindAt: tomorrowAt(15, 3),
      sound: 'gentle-chime',
      completed: false,
      calendarEventId: 'dentist-jonas',
    },
    {
      id: 'plants',
      title: 'Water the plants in the attic',
      remindAt: at(-5 * 60 * MINUTE),
      sound: 'gentle-chime',
      completed: true,
    },
  ]
}
