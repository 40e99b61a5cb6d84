/** A notification as the hub sends it; one that arrives live may lack any of its fields. */
export interface Notification {
  notification_id: string
  user_id: string
  /** What it is about: `device_alert`, `automation`, `system`, `error` and others. */
  notification_type: string
  title: string
  message: string
  is_read: boolean
  read_at?: string | null
  created_at: string
  /** The text to be read aloud. */
  tts_message?: string | null
  /** How urgent it is: `critical`, `warning` or another. */
  level?: string | null
  event_id?: string | null
  sound?: string | null
  device_id?: string | null
}

export interface NotificationPreference {
  notification_type: string
  push_enabled: boolean
  in_app_enabled: boolean
  email_enabled: boolean
}

/** What is left out stays as it is. */
export interface NotificationPreferenceUpdate {
  notificationType: string
  pushEnabled?: boolean
  inAppEnabled?: boolean
  emailEnabled?: boolean
}

export interface NotificationFilters {
  limit?: number
  isRead?: boolean
  type?: string
}
