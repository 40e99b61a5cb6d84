/*
 * Keeps the notification list, the unread count and the preferences in step with the hub. A live
 * event puts an item at the front of the list and raises the count locally, while a fetch replaces
 * the list and then asks the hub for the count. Changes such as marking or deleting go through
 * `sendChange`, which touches the local state after the hub has answered. Late answers are
 * dropped: list loads are checked with `latestWins`, the other requests with `sameSession`. The
 * end of the session empties the state.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd, sameSession } from '@/core/session'
import { randomUuid } from '@/core/useSocketStore'
import { notificationsApi } from './notificationsApi'
import type {
  Notification,
  NotificationFilters,
  NotificationPreference,
  NotificationPreferenceUpdate,
} from './types'
import { useNewNotifications } from './useNewNotifications'

/** Live events don't make the list longer than this, because a page can stay open for months. */
const MAX_LIVE_NOTIFICATIONS = 500

/** The signed-in user's notifications. New ones arrive as live events on every page. */
export const useNotificationsStore = defineStore('notifications', () => {
  // Shallow, so views notice a new array but not a change inside it. Replace the array instead of
  // pushing to it.
  const notifications = shallowRef<Notification[]>([])
  const unreadCount = ref(0)
  const preferences = shallowRef<NotificationPreference[]>([])
  const loading = ref(false)
  const error = ref<string | null>(null)

  const unreadNotifications = computed(() => notifications.value.filter((item) => !item.is_read))
  const notificationsByType = computed(() => {
    const groups = new Map<string, Notification[]>()
    for (const item of notifications.value) {
      // A missing or empty type counts as 'info'. The map keeps the order in which types first
      // appear, and `notificationTypes` takes its order from there.
      const type = String(item.notification_type || 'info')
      const group = groups.get(type)
      if (group) group.push(item)
      else groups.set(type, [item])
    }
    return groups
  })
  const notificationTypes = computed(() => [...notificationsByType.value.keys()])

  const newNotifications = useNewNotifications(updateUnreadCount)
  const listLoads = latestWins()

  function handleIncomingNotification(payload: Partial<Notification> & { type?: string }) {
    const { notification_id: id, notification_type, type } = payload
    console.log('[NotificationStore] Received real-time notification:', id, notification_type)
    // The same event may arrive after its notification was already loaded. Without this check it
    // would be listed and counted twice. An event without an id can't be recognised, so it gets a
    // random one and is added.
    if (id && notifications.value.some((item) => item.notification_id === id)) return
    const notification: Notification = {
      notification_id: id || randomUuid(),
      user_id: payload.user_id ?? '',
      notification_type: notification_type || type || 'info',
      title: payload.title ?? '',
      message: payload.message ?? '',
      event_id: payload.event_id,
      is_read: false,
      created_at: payload.created_at ?? new Date().toISOString(),
      tts_message: payload.tts_message,
      level: payload.level,
      sound: payload.sound,
      device_id: payload.device_id,
    }
    // Read this before the list is replaced, because afterwards it contains at least the new item.
    const wasEmpty = notifications.value.length === 0
    // A fetched list may already be longer than the maximum, and a live event must not cut it down
    // to 500. With 499 items the new one makes 500; with 800 the limit is 800, so the last item
    // makes room.
    const limit = Math.max(MAX_LIVE_NOTIFICATIONS, notifications.value.length)
    notifications.value = [notification, ...notifications.value].slice(0, limit)
    unreadCount.value++
    console.log('[NotificationStore] New notification added')
    newNotifications.announce(notification, wasEmpty)
  }
  onHubEvent('notification', handleIncomingNotification)

  /** Never rejects. After a failure, `error` has the reason and the list stays as it was. */
  async function fetchNotifications(filters?: NotificationFilters): Promise<void> {
    const isLatest = listLoads()
    loading.value = true
    error.value = null
    try {
      const answer = await notificationsApi.getAll(filters)
      if (!isLatest()) return
      notifications.value = answer
      // This handles its own failure, so a missing count doesn't turn a loaded list into an error.
      // `loading` stays true until the count request is finished too.
      await updateUnreadCount()
      console.log('[NotificationStore] Fetched notifications:', answer.length)
    } catch (reason) {
      if (!isLatest()) return
      error.value = (reason as Error).message || 'Failed to fetch notifications'
      console.error('[NotificationStore] Error fetching notifications:', reason)
    } finally {
      // An older load must not end the loading state while a newer one is still running.
      if (isLatest()) loading.value = false
    }
  }

  async function updateUnreadCount(): Promise<void> {
    // Taken before the request, so that it stands for the session that asked.
    const isSameSession = sameSession()
    try {
      const { count } = await notificationsApi.getUnreadCount()
      if (isSameSession()) unreadCount.value = count ?? 0
    } catch (reason) {
      console.error('[NotificationStore] Error updating unread count:', reason)
    }
  }

  /**
   * Sends a change to the hub, and applies it here after the hub has confirmed it. After a failure,
   * sets `error` and rejects.
   */
  async function sendChange<T>(
    request: () => Promise<T>,
    apply: (answer: T) => void,
    successLog: string,
    [errorText, errorLog]: [failure: string, log: string],
  ): Promise<void> {
    const isSameSession = sameSession()
    try {
      const answer = await request()
      // The user has changed meanwhile, so the answer is ignored and the promise still resolves.
      if (!isSameSession()) return
      apply(answer)
      console.log(`[NotificationStore] ${successLog}`)
    } catch (reason) {
      if (isSameSession()) error.value = (reason as Error).message || errorText
      console.error(`[NotificationStore] ${errorLog}`, reason)
      // Callers get the failure even if the session has ended, but `error` is then left alone for
      // the next user.
      throw reason
    }
  }

  const isUnread = (id: string) =>
    notifications.value.some((item) => item.notification_id === id && !item.is_read)
  // Call this before the item is changed or removed, because it looks in the list to see whether
  // the item was unread. An id that is already read or isn't listed leaves the count as it is.
  const decreaseUnreadCount = (id: string) => {
    if (isUnread(id)) unreadCount.value = Math.max(0, unreadCount.value - 1)
  }
  function markReadInList(matches: (item: Notification) => boolean) {
    const readFields = { is_read: true, read_at: new Date().toISOString() }
    // Builds new objects for the changed items and a new array, which the shallow ref needs. Items
    // that were already read keep their earlier `read_at`.
    notifications.value = notifications.value.map((item) =>
      !item.is_read && matches(item) ? { ...item, ...readFields } : item,
    )
  }

  const markAsRead = (id: string) =>
    sendChange(
      () => notificationsApi.markAsRead(id),
      () => {
        // Must come first: once the item is marked as read, the count would no longer go down.
        decreaseUnreadCount(id)
        markReadInList((item) => item.notification_id === id)
      },
      `Marked notification as read: ${id}`,
      ['Failed to mark notification as read', 'Error marking as read:'],
    )

  const markAllAsRead = () =>
    sendChange(
      notificationsApi.markAllAsRead,
      () => {
        markReadInList(() => true)
        unreadCount.value = 0
      },
      'Marked all notifications as read',
      ['Failed to mark all as read', 'Error marking all as read:'],
    )

  const deleteNotification = (id: string) =>
    sendChange(
      () => notificationsApi.delete(id),
      () => {
        // Count first, because a removed item can't be found any more.
        decreaseUnreadCount(id)
        notifications.value = notifications.value.filter((item) => item.notification_id !== id)
      },
      `Deleted notification: ${id}`,
      ['Failed to delete notification', 'Error deleting notification:'],
    )

  const deleteAll = () =>
    sendChange(
      notificationsApi.deleteAll,
      () => {
        notifications.value = []
        unreadCount.value = 0
      },
      'Deleted all notifications',
      ['Failed to delete all notifications', 'Error deleting all:'],
    )

  // Only reads, but uses `sendChange` for its session check. Unlike `fetchNotifications`, it
  // therefore rejects after a failure.
  const fetchPreferences = () =>
    sendChange(
      notificationsApi.getPreferences,
      (answer) => (preferences.value = answer ?? []),
      'Fetched preferences',
      ['Failed to fetch preferences', 'Error fetching preferences:'],
    )

  const updatePreferences = (update: NotificationPreferenceUpdate) =>
    sendChange(
      () => notificationsApi.updatePreferences(update),
      () => {
        // Applies the sent values, not the hub's answer. A type that isn't in the loaded
        // preferences is not added.
        preferences.value = preferences.value.map((item) =>
          item.notification_type === update.notificationType
            ? applyPreferenceUpdate(item, update)
            : item,
        )
      },
      'Updated preferences',
      ['Failed to update preferences', 'Error updating preferences:'],
    )

  function reset() {
    // Drop the running load as well, or its answer could put the previous user's notifications
    // into the emptied list.
    listLoads.drop()
    notifications.value = []
    preferences.value = []
    unreadCount.value = 0
    loading.value = false
    error.value = null
    newNotifications.reset()
  }
  onSessionEnd(reset)

  return {
    notifications,
    unreadCount,
    preferences,
    loading,
    error,
    unreadNotifications,
    notificationsByType,
    notificationTypes,
    /**
     * Calls a listener for each notification that should get a toast. `useNewNotifications` decides
     * which ones do.
     */
    onNewNotification: newNotifications.onNewNotification,
    handleIncomingNotification,
    fetchNotifications,
    updateUnreadCount,
    markAsRead,
    markAllAsRead,
    deleteNotification,
    deleteAll,
    fetchPreferences,
    updatePreferences,
    reset,
  }
})

/**
 * Fields that the update leaves out keep their value, and false counts as a value. For example, `{
 * pushEnabled: false }` turns push off and leaves the other two channels alone.
 */
const applyPreferenceUpdate = (
  preference: NotificationPreference,
  { pushEnabled, inAppEnabled, emailEnabled }: NotificationPreferenceUpdate,
): NotificationPreference => ({
  ...preference,
  push_enabled: pushEnabled ?? preference.push_enabled,
  in_app_enabled: inAppEnabled ?? preference.in_app_enabled,
  email_enabled: emailEnabled ?? preference.email_enabled,
})
