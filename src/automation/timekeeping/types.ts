export interface Alarm {
  id: string
  label: string
  /** Local time of day, such as "07:00". */
  time: string
  /** Weekdays from 0 (Sunday) to 6. Empty for an alarm that rings only once. */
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
  /**
   * When the timer started, moved later by the length of its pauses. So now minus `startedAt` is
   * the time that the timer has run.
   */
  startedAt: string | null
}

export interface Reminder {
  id: string
  title: string
  description?: string | null
  remindAt: string
  /** An iCalendar recurrence rule, such as "FREQ=DAILY". */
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
