import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson, apiSend } from '@/core/transport'
import type {
  Notification,
  NotificationFilters,
  NotificationPreference,
  NotificationPreferenceUpdate,
} from './types'

export const notificationsApi = {
  getAll: ({ limit, isRead, type }: NotificationFilters = {}) =>
    apiJson<Notification[] | null>(
      withQuery('/notifications', { limit: limit || null, isRead, type: type || null }),
    ),
  getUnreadCount: () => apiJson<{ count?: number }>('/notifications/unread-count'),
  getById: (id: string) => apiJson<Notification>(apiPath`/notifications/${id}`),
  markAsRead: (id: string) => apiSend('PUT', apiPath`/notifications/${id}/read`),
  markAllAsRead: () => apiSend('PUT', '/notifications/read-all'),
  delete: (id: string) => apiSend('DELETE', apiPath`/notifications/${id}`),
  deleteAll: () => apiSend('DELETE', '/notifications', null, { slow: true }),
  getPreferences: () => apiJson<NotificationPreference[] | null>('/notifications/preferences'),
  updatePreferences: (update: NotificationPreferenceUpdate) =>
    apiSend('PUT', '/notifications/preferences', update),
}
