/** The types of notifications that users can switch on and off. */
export const notificationTypes = [
  'device_alert',
  'automation',
  'routine',
  'system',
  'info',
  'success',
  'error',
]

/** A notification from the hub. In live events, any of these fields may be missing. */
export interface Notification {
  notification_id: string
  user_id: string
  /** One of `notificationTypes`, or another type. */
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

/** Fields that are left out stay as they are. */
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
