export interface UserCalendar {
  id: string
  name: string
  color: string
  /** Whose it is. */
  userId: string
  /** The one in which its owner's new events begin. */
  isDefault?: boolean
  /** `holiday` for calendars that nobody writes into. */
  type?: string
}

export interface CalendarEvent {
  id: string
  calendarId: string
  title: string
  startAt: string
  endAt?: string | null
  allDay: boolean
  location?: string | null
  description?: string | null
  /** Empty where the calendar's own colour applies. */
  color?: string | null
  /** In the syntax of RFC 5545. Each occurrence in a range is an event of its own. */
  recurrence?: string | null
}

/** What the hub is sent: a field that is left out is cleared. */
export type EventBody = Omit<CalendarEvent, 'id'>

export interface Holiday {
  id: string
  title: string
  startAt: string
  color: string
  countryCode: string
}

export interface HolidayCountry {
  countryCode: string
  name: string
}

export type SharePermission = 'view' | 'edit'
