import { until } from '@vueuse/core'
import { useAuthStore } from '@/core/useAuthStore'
import { usePeopleStore } from './usePeopleStore'

const DELIVERY_TIMEOUT_MS = 10_000

/**
 * Sends a message and answers whether the hub has it. A connection can be lost without anybody
 * noticing for a while: only what the hub reports back has arrived.
 */
export async function deliver(conversationId: string, text: string): Promise<boolean> {
  const people = usePeopleStore()
  const { user } = useAuthStore()
  const held = () => people.messages.get(conversationId) ?? []
  const before = new Set(held().map(({ id }) => id))
  if (!people.sendMessage(conversationId, text)) return false
  return until(() =>
    held().some(({ id, senderId }) => senderId === user?.id && !before.has(id)),
  ).toBe(true, { timeout: DELIVERY_TIMEOUT_MS })
}
