import { createEventHook, useTimeoutFn } from '@vueuse/core'
import { onHubConnect } from '@/core/hubEvents'
import { sameSession } from '@/core/session'
import { isHubUnavailable } from '@/core/transport'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { isAlert } from './notificationLook'
import { notificationsApi } from './notificationsApi'
import type { Notification } from './types'

/**
 * How many of the newest notifications are checked after a reconnect, to find the ones that were
 * missed.
 */
const NEWEST_LIMIT = 50
/** If the hub doesn't respond, it is asked again after this time. */
const RETRY_MS = 10_000

const isCritical = ({ level }: Notification) => level === 'critical'

/**
 * Notifications that the household's own automations send, such as "Water on the floor". They have
 * no level, but are always announced.
 */
const isFromAutomation = ({ notification_type }: Notification) =>
  ['routine', 'automation'].includes(notification_type)

/**
 * Decides which notifications are announced with a toast. After each connect it also looks for
 * critical ones that were missed, and then calls `onCaughtUp`.
 */
export function useNewNotifications(onCaughtUp: () => Promise<void>) {
  const newNotificationHook = createEventHook<[Notification]>()
  /**
   * The ids of the newest notifications at the last connect. After a reconnect, the notifications
   * above these in the hub's list are new. Timestamps can't show this, because a device's clock may
   * be minutes off.
   */
  let knownIds: Set<string> | null = null
  /** The ids of the critical notifications that were announced already. */
  const announcedIds = new Set<string>()
  /**
   * Set while less important notifications arrive together, in one turn of the event loop. Only the
   * newest of them is announced.
   */
  let pendingBatch: { wasEmpty: boolean; newest: Notification } | null = null

  /** Announces a notification. `wasEmpty` means that the list of notifications was empty before. */
  function announce(notification: Notification, wasEmpty: boolean) {
    if (isAlert(notification) || isFromAutomation(notification)) announceAlways(notification)
    else announceNewest(notification, wasEmpty)
  }

  function announceAlways(notification: Notification) {
    const { notification_id: id } = notification
    // After a reconnect, the same notification may come as a live event and in the list.
    if (announcedIds.has(id)) return
    if (isCritical(notification)) announcedIds.add(id)
    void newNotificationHook.trigger(notification)
  }

  /**
   * If several less important notifications arrive together, announces only the newest. If the list
   * was empty before, announces none.
   */
  function announceNewest(newest: Notification, wasEmpty: boolean) {
    if (pendingBatch) return void (pendingBatch.newest = newest)
    pendingBatch = { wasEmpty, newest }
    queueMicrotask(() => {
      if (pendingBatch && !pendingBatch.wasEmpty)
        void newNotificationHook.trigger(pendingBatch.newest)
      pendingBatch = null
    })
  }

  // A wall panel has no user and so no list of notifications: it only gets live events.
  onHubConnect(() => {
    if (!useTouchPanelStore().isPanelMode) void catchUp()
  })
  const retry = useTimeoutFn(catchUp, RETRY_MS, { immediate: false })

  async function catchUp() {
    retry.stop()
    const isSame = sameSession()
    try {
      const newest = await notificationsApi.getAll({ limit: NEWEST_LIMIT })
      if (!isSame()) return
      announceMissed(newest)
      await onCaughtUp()
    } catch (reason) {
      console.error('[NotificationStore] Error reading what is new:', reason)
      // Try again, because a critical notification may have been missed.
      if (isSame() && isHubUnavailable(reason)) retry.start()
    }
  }

  /** Announces the critical notifications that were missed, oldest first. */
  function announceMissed(newest: Notification[]) {
    const previousIds = knownIds
    knownIds = new Set(newest.map(({ notification_id: id }) => id))
    if (!previousIds) return
    // The list begins with the newest, so only notifications before the first known one are new.
    // Unknown ones after it are old: they moved up into this list when the user deleted others.
    const firstKnownIndex = newest.findIndex(({ notification_id: id }) => previousIds.has(id))
    newest
      .slice(0, firstKnownIndex < 0 ? undefined : firstKnownIndex)
      .filter((item) => isCritical(item) && !item.is_read)
      .reverse()
      .forEach(announceAlways)
  }

  function reset() {
    retry.stop()
    knownIds = pendingBatch = null
    announcedIds.clear()
  }

  return { onNewNotification: newNotificationHook.on, announce, reset }
}
