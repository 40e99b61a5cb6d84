import { createEventHook, useTimeoutFn } from '@vueuse/core'
import { onHubConnect } from '@/core/hubEvents'
import { sameSession } from '@/core/session'
import { isUnanswered } from '@/core/transport'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { isAlert } from './looks'
import { notificationsApi } from './notificationsApi'
import type { Notification } from './types'

/** So many of the newest are looked through for what was missed while the line was down. */
const NEWEST = 50
/** A hub that was busy is asked again. */
const RETRY_MS = 10_000

const isCritical = ({ level }: Notification) => level === 'critical'

/** What the household's own rules say: "Water on the floor" comes without a level. */
const isAskedFor = ({ notification_type }: Notification) =>
  ['routine', 'automation'].includes(notification_type)

/** What of all that arrives people are to be told now. `onCaughtUp` follows each look at the newest. */
export function useNews(onCaughtUp: () => Promise<void>) {
  const news = createEventHook<[Notification]>()
  /**
   * What was there when the line last came up, and the critical ones told since. A device's clock can
   * be minutes off, so that only ids tell what is new.
   */
  let noted: Set<string> | null = null
  const told = new Set<string>()
  /** What came in this turn of the event loop and isn't told always. */
  let turn: { isFirst: boolean; newest: Notification } | null = null

  /** `isFirst`: before it the list was empty. */
  function tell(notification: Notification, isFirst: boolean) {
    if (isAlert(notification) || isAskedFor(notification)) tellAlways(notification)
    else tellNewest(notification, isFirst)
  }

  function tellAlways(notification: Notification) {
    const { notification_id: id } = notification
    // After a loss it may come live and with the newest entries.
    if (told.has(id)) return
    if (isCritical(notification)) told.add(id)
    void news.trigger(notification)
  }

  /** Of several at once only the newest is told, and the first of a run stays quiet. */
  function tellNewest(newest: Notification, isFirst: boolean) {
    if (turn) return void (turn.newest = newest)
    turn = { isFirst, newest }
    queueMicrotask(() => {
      if (turn && !turn.isFirst) void news.trigger(turn.newest)
      turn = null
    })
  }

  // A wall panel is nobody who has a list: it only listens.
  onHubConnect(() => {
    if (!useTouchPanelStore().isPanelMode) void catchUp()
  })
  const retry = useTimeoutFn(catchUp, RETRY_MS, { immediate: false })

  async function catchUp() {
    retry.stop()
    const isSame = sameSession()
    try {
      const newest = await notificationsApi.getAll({ limit: NEWEST })
      if (!isSame()) return
      tellMissed(newest)
      await onCaughtUp()
    } catch (reason) {
      console.error('[NotificationStore] Error reading what is new:', reason)
      // An alert may be among it.
      if (isSame() && isUnanswered(reason)) retry.start()
    }
  }

  /** Oldest first, as if they arrived now. */
  function tellMissed(newest: Notification[]) {
    const before = noted
    noted = new Set(newest.map(({ notification_id: id }) => id))
    if (!before) return
    // What others have deleted lets older ones move up: those beneath a noted one are no news.
    const end = newest.findIndex(({ notification_id: id }) => before.has(id))
    newest
      .slice(0, end < 0 ? undefined : end)
      .filter((item) => isCritical(item) && !item.is_read)
      .reverse()
      .forEach(tellAlways)
  }

  function forget() {
    retry.stop()
    noted = turn = null
    told.clear()
  }

  return { onNews: news.on, tell, forget }
}
