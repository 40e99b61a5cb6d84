import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { withTimeout } from '@/core/async'
import { onSessionEnd, sameSession } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { usePeopleStore } from './usePeopleStore'

const CONFIRM_TIMEOUT_MS = 10_000

interface PendingMessage {
  text: string
  /**
   * The ids of the messages that the conversation had before this message was sent. Without them,
   * an older message with the same text would count as this message's arrival.
   */
  oldMessageIds: Set<string>
}

/**
 * The last message sent to each conversation, until it has arrived. The keys are the conversations'
 * ids.
 */
const pendingMessages = shallowReactive(new Map<string, PendingMessage>())
onSessionEnd(() => pendingMessages.clear())

/**
 * Sends a message and waits until the hub sends it back, because a lost connection can go unnoticed
 * for a while. Returns false if the message doesn't come back in time, and calls `arrivedLate` if
 * it comes back later. If the user sends the same text again, the messages are reloaded first, so
 * that a message that did arrive isn't sent twice.
 */
export async function sendConfirmed(
  conversationId: string,
  text: string,
  arrivedLate: () => void,
): Promise<boolean> {
  const people = usePeopleStore()
  const myId = useAuthStore().user?.id
  const currentMessages = () => people.messages.get(conversationId) ?? []

  const previousMessage = pendingMessages.get(conversationId)
  const isSame = sameSession()
  // Load the messages first. Otherwise an older message with the same text could be loaded later,
  // and would be taken for the new one.
  const isRead = await withTimeout(CONFIRM_TIMEOUT_MS, people.readMessages(conversationId))
  if (!isRead || !isSame()) return false
  const isRetry = previousMessage?.text === text
  const pendingMessage = isRetry
    ? previousMessage
    : { text, oldMessageIds: new Set(currentMessages().map(({ id }) => id)) }
  const hasArrived = () =>
    currentMessages().some(
      ({ id, senderId, content }) =>
        senderId === myId && content === text && !pendingMessage.oldMessageIds.has(id),
    )
  if (!hasArrived() && !people.sendMessage(conversationId, text)) return false
  pendingMessages.set(conversationId, pendingMessage)

  const isOver = () => hasArrived() || pendingMessages.get(conversationId) !== pendingMessage
  const arrival = until(isOver)
    .toBe(true)
    .then(() => {
      const isThere = hasArrived()
      if (pendingMessages.get(conversationId) === pendingMessage)
        pendingMessages.delete(conversationId)
      return isThere
    })
  const hasArrivedInTime = await withTimeout(CONFIRM_TIMEOUT_MS, arrival)
  if (hasArrivedInTime === undefined) void arrival.then((isThere) => isThere && arrivedLate())
  return hasArrivedInTime ?? false
}
