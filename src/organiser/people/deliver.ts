import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { within } from '@/core/async'
import { onSessionEnd, sameSession } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { usePeopleStore } from './usePeopleStore'

const PATIENCE_MS = 10_000

interface Sending {
  text: string
  /** The messages that were there before. */
  known: Set<string>
}

/** By conversation: what was sent last and has not been seen to arrive. */
const underWay = shallowReactive(new Map<string, Sending>())
onSessionEnd(() => underWay.clear())

/**
 * Sends a message and answers whether the hub has it. A connection can be lost without anybody
 * noticing for a while: only what the hub reports back has arrived. `arrivedLate` is called where that
 * shows after the answer; whoever tries again before sends nothing twice that is there by then.
 */
export async function deliver(
  conversationId: string,
  text: string,
  arrivedLate: () => void,
): Promise<boolean> {
  const people = usePeopleStore()
  const myId = useAuthStore().user?.id
  const held = () => people.messages.get(conversationId) ?? []

  const before = underWay.get(conversationId)
  const isSame = sameSession()
  // An older message with the same words must not pass for this one.
  const isRead = await within(PATIENCE_MS, people.readMessages(conversationId))
  if (!isRead || !isSame()) return false
  const isAgain = before?.text === text
  const sending = isAgain ? before : { text, known: new Set(held().map(({ id }) => id)) }
  const hasArrived = () =>
    held().some(
      ({ id, senderId, content }) =>
        senderId === myId && content === text && !sending.known.has(id),
    )
  if (!hasArrived() && !people.sendMessage(conversationId, text)) return false
  underWay.set(conversationId, sending)

  const isOver = () => hasArrived() || underWay.get(conversationId) !== sending
  const arrival = until(isOver)
    .toBe(true)
    .then(() => {
      const isThere = hasArrived()
      if (underWay.get(conversationId) === sending) underWay.delete(conversationId)
      return isThere
    })
  const inTime = await within(PATIENCE_MS, arrival)
  if (inTime === undefined) void arrival.then((isThere) => isThere && arrivedLate())
  return inTime ?? false
}
