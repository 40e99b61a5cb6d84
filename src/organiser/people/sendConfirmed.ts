import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { withTimeout } from '@/core/async'
import { onSessionEnd, sameSession } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { usePeopleStore } from './usePeopleStore'

const CONFIRM_TIMEOUT_MS = 10_000

interface PendingMessage {
  text: string
  /** The ids of the messages that were there before this one was sent. */
  oldMessageIds: Set<string>
}

/**
 * The last message sent to each conversation, until it has arrived. The keys are the conversations'
 * ids.
 */
const pendingMessages = shallowReactive(new Map<string, PendingMessage>())
onSessionEnd(() => pendingMessages.clear())

/**
 * Sends a message and waits until it comes back from the hub, because a lost connection can go
 * unnoticed for a while. Returns false if that takes too long, and calls `arrivedLate` if the
 * message comes back later. If the user sends the same text again, the messages are reloaded first,
 * so that it isn't sent twice.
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
  // Load the messages first, otherwise an older one with the same text would count as this one's
  // arrival.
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
