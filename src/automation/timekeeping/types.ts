export interface Alarm {
  id: string
  label: string
  /** Time of day, "07:00". */
  time: string
  /** Weekdays from 0 for Sunday to 6; none for an alarm that rings once. */
  daysOfWeek: number[]
  sound: string
  /** Minutes. */
  snoozeDuration: number
  enabled: boolean
}

export interface Timer {
  id: string
  label: string
  sound: string
  /** Seconds. */
  duration: number
  remainingSeconds: number
  status: 'idle' | 'running' | 'paused' | 'completed'
  /** The hub moves it on by the time spent paused. */
  startedAt: string | null
}

export interface Reminder {
  id: string
  title: string
  description?: string | null
  remindAt: string
  /** An iCalendar rule such as "FREQ=DAILY". */
  recurrence?: string | null
  sound: string
  completed: boolean
  calendarEventId?: string | null
}

export interface AlarmRing {
  alarmId: string
  label: string
  sound: string
  snoozeDuration: number
}

export interface ReminderDue {
  reminderId: string
  title: string
  description?: string | null
  sound: string
}
