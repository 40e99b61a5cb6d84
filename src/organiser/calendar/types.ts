export interface UserCalendar {
  id: string
  name: string
  color: string
  /** The owner's id. */
  userId: string
  /** The calendar that is preselected for its owner's new events. */
  isDefault?: boolean
  /** `holiday` for calendars that can't be edited. */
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
  /** Empty to use the calendar's colour. */
  color?: string | null
  /** A recurrence rule as in RFC 5545. The hub returns every occurrence as an event of its own. */
  recurrence?: string | null
}

/** The request's body. The hub clears the fields that are missing. */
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
