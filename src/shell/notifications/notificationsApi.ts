/*
 * Wraps the hub's notification endpoints in one object. Reading calls return parsed JSON, while
 * changing calls only send; ids are put into paths through the apiPath template.
 */
import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import type {
  Notification,
  NotificationFilters,
  NotificationPreference,
  NotificationPreferenceUpdate,
} from './types'

export const notificationsApi = {
  async getAll({ limit, isRead, type }: NotificationFilters = {}) {
    // A limit of 0 or an empty type becomes null and is left out of the query. isRead is passed on
    // unchanged, because false is a real filter: it yields ?isRead=false.
    const query = { limit: limit || null, isRead, type: type || null }
    const answer = await apiJson(withQuery('/notifications', query))
    // An empty answer counts as an empty list.
    return parseRecords<Notification>(answer ?? [], 'notification_id')
  },
  getUnreadCount: () => apiJson<{ count?: number }>('/notifications/unread-count'),
  getById: (id: string) => apiJson<Notification>(apiPath`/notifications/${id}`),
  markAsRead: (id: string) => apiSend('PUT', apiPath`/notifications/${id}/read`),
  markAllAsRead: () => apiSend('PUT', '/notifications/read-all'),
  delete: (id: string) => apiDelete(apiPath`/notifications/${id}`),
  deleteAll: () => apiSend('DELETE', '/notifications', null, { slow: true }),
  getPreferences: () => apiJson<NotificationPreference[] | null>('/notifications/preferences'),
  updatePreferences: (update: NotificationPreferenceUpdate) =>
    apiSend('PUT', '/notifications/preferences', update),
}
