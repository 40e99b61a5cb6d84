import { reactive } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'

/** The people who are typing at the moment, by conversation. */
export function createTypingStatus() {
  const typingUsers = reactive(new Map<string, Set<string>>())

  const sendTyping = (isTyping: boolean) => (conversationId: string) => {
    useSocketStore().emit('people:chat:typing', { conversationId, isTyping })
  }

  onHubEvent<{ conversationId: string; userId: string; isTyping: boolean }>(
    'people:typing',
    ({ conversationId, userId, isTyping }) => {
      if (!typingUsers.has(conversationId)) typingUsers.set(conversationId, new Set())
      const users = typingUsers.get(conversationId)!
      if (isTyping) users.add(userId)
      else users.delete(userId)
    },
  )
  // While the connection was down, the events that report the end of typing got lost. So forget who
  // was typing.
  onHubConnect(() => typingUsers.clear())
  onSessionEnd(() => typingUsers.clear())

  return { typingUsers, startTyping: sendTyping(true), stopTyping: sendTyping(false) }
}
