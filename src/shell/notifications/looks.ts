import type { Notification } from './types'

export interface Look {
  icon: string
  /** A text colour; badge, border and bar take it up. */
  tone: string
}

const other: Look = { icon: 'notifications', tone: 'text-faint' }

const kinds: Record<string, Look> = {
  device_alert: { icon: 'warning', tone: 'text-bad' },
  automation: { icon: 'play_circle', tone: 'text-info' },
  system: { icon: 'settings', tone: 'text-violet' },
  info: { icon: 'info', tone: 'text-info' },
  success: { icon: 'done', tone: 'text-good' },
  error: { icon: 'error', tone: 'text-bad' },
}
/** A toast goes by how urgent it is before it goes by its kind. */
const toasts: Record<string, Look> = {
  ...kinds,
  routine: { icon: 'schedule', tone: 'text-violet' },
  critical: { icon: 'crisis_alert', tone: 'text-bad' },
  warning: { icon: 'warning', tone: 'text-warn' },
}

const lookIn = (looks: Record<string, Look>, key: string) =>
  Object.hasOwn(looks, key) ? looks[key]! : other

export const lookOfKind = (kind: string) => lookIn(kinds, kind)
export const lookOfToast = ({ level, notification_type }: Notification) =>
  lookIn(toasts, level || notification_type)

/** What people should hear of whatever else comes; it stays in sight for longer. */
export const isAlert = ({ level, notification_type }: Notification) =>
  level === 'critical' ||
  level === 'warning' ||
  ['device_alert', 'error'].includes(notification_type)
