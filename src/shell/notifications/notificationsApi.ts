import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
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
  markAsRead: (id: string) => apiJson(apiPath`/notifications/${id}/read`, { method: 'PUT' }),
  markAllAsRead: () => apiJson('/notifications/read-all', { method: 'PUT' }),
  delete: (id: string) => apiJson(apiPath`/notifications/${id}`, { method: 'DELETE' }),
  deleteAll: () => apiJson('/notifications', { method: 'DELETE' }),
  getPreferences: () => apiJson<NotificationPreference[] | null>('/notifications/preferences'),
  updatePreferences: (update: NotificationPreferenceUpdate) =>
    apiJson('/notifications/preferences', { method: 'PUT', body: JSON.stringify(update) }),
}
