import type { Notification } from './types'

export interface Look {
  icon: string
  /** The CSS class of a text colour. Badge, border and bar use the same colour. */
  tone: string
}

const defaultLook: Look = { icon: 'notifications', tone: 'text-faint' }

const looksByType: Record<string, Look> = {
  device_alert: { icon: 'warning', tone: 'text-bad' },
  automation: { icon: 'play_circle', tone: 'text-info' },
  system: { icon: 'settings', tone: 'text-violet' },
  info: { icon: 'info', tone: 'text-info' },
  success: { icon: 'done', tone: 'text-good' },
  error: { icon: 'error', tone: 'text-bad' },
}
/**
 * The icons and colours of toasts, by `level`. Toasts without a level are looked up by their type.
 */
const toastLooks: Record<string, Look> = {
  ...looksByType,
  routine: { icon: 'schedule', tone: 'text-violet' },
  critical: { icon: 'crisis_alert', tone: 'text-bad' },
  warning: { icon: 'warning', tone: 'text-warn' },
}

const findLook = (looks: Record<string, Look>, key: string) =>
  Object.hasOwn(looks, key) ? looks[key]! : defaultLook

export const lookOfType = (type: string) => findLook(looksByType, type)
export const lookOfToast = ({ level, notification_type }: Notification) =>
  findLook(toastLooks, level || notification_type)

/**
 * Returns whether a notification is urgent. Urgent ones always get a toast, which is shown for
 * longer.
 */
export const isAlert = ({ level, notification_type }: Notification) =>
  level === 'critical' ||
  level === 'warning' ||
  ['device_alert', 'error'].includes(notification_type)
