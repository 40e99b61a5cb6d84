import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { afterFirstScreen } from '@/core/firstScreen'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { parseRecords, fillDefaults } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { createPeopleList } from './createPeopleList'
import { createConversationLoader } from './createConversationLoader'
import { conversationDefaults, withValidParticipants } from './conversations'
import type { ChatMessage, Conversation } from './types'
import { createTypingStatus } from './createTypingStatus'

const PAGE_SIZE = 50
/** When a new message arrives, only this many messages of its chat are kept in memory. */
const MESSAGES_KEPT = 500

/**
 * The people of the household and their chats. The store listens for events as long as the user is
 * signed in, so that the unread counts are right on every page.
 */
export const usePeopleStore = defineStore('people', () => {
  const conversationLoader = createConversationLoader()
  const { reloadIfUnknown, ...presence } = createPeopleList()
  const { typingUsers, ...typingActions } = createTypingStatus()
  const conversations = shallowRef<Conversation[]>([])
  const activeConversationId = ref<string | null>(null)
  const messages = shallowReactive(new Map<string, ChatMessage[]>())
  /** The texts that are being typed, by the recipient's id. */
  const drafts = reactive(new Map<string, string>())
  /** The conversation on the screen. New messages in it don't count as unread. */
  let joinedId: string | null = null

  const myId = () => useAuthStore().user?.id
  const emit = (event: string, payload: object) => useSocketStore().emit(event, payload)
  const conversationOf = (id: string | null) => conversations.value.find((item) => item.id === id)

  const activeConversation = computed(() => conversationOf(activeConversationId.value) ?? null)
  const activeMessages = computed(() => messages.get(activeConversationId.value ?? '') ?? [])
  const unreadTotal = computed(() =>
    conversations.value.reduce((sum, { unreadCount }) => sum + (unreadCount ?? 0), 0),
  )
  const typingInActive = computed(() =>
    [...(typingUsers.get(activeConversationId.value ?? '') ?? [])].filter((id) => id !== myId()),
  )

  async function fetchConversations(): Promise<void> {
    conversations.value = (await conversationLoader.readConversations()) ?? conversations.value
  }

  /**
   * Requests the newest messages, or those before a cursor, and adds them to `messages`. Returns
   * them with the oldest first.
   */
  async function readMessages(id: string, cursor?: string): Promise<ChatMessage[]> {
    const isSame = sameSession()
    const oldMessages = new Set(messages.get(id))
    const answer = await apiJson(
      withQuery(apiPath`/people/conversations/${id}/messages`, { cursor, limit: PAGE_SIZE }),
    )
    if (!isSame()) return []
    const page = parseRecords<ChatMessage>(answer ?? [], 'id', { type: 'text' }).reverse()
    const loadedMessages = messages.get(id) ?? []
    const pageIds = new Set(page.map((message) => message.id))
    // If the response is a full page, the hub may have older messages that it doesn't contain. So
    // keep the older messages that are already loaded.
    const overlapIndex =
      page.length < PAGE_SIZE
        ? 0
        : loadedMessages.findIndex((message) => message.id === page[0]!.id)
    const olderMessages = loadedMessages.slice(0, Math.max(0, overlapIndex))
    // Keep messages that arrived during the request, because the response may lack them.
    const newMessages = loadedMessages
      .slice(olderMessages.length)
      .filter((message) => (cursor || !oldMessages.has(message)) && !pageIds.has(message.id))
    messages.set(id, [...olderMessages, ...page, ...newMessages])
    return page
  }

  /** Like `readMessages`, but sets `error` instead of throwing. */
  async function fetchMessages(id: string, cursor?: string): Promise<ChatMessage[]> {
    const isSame = sameSession()
    try {
      return await readMessages(id, cursor)
    } catch (reason) {
      if (isSame()) conversationLoader.setError('fetch messages', reason)
      return []
    }
  }

  /**
   * Creates a conversation. If the two people already have one, the hub returns the existing
   * conversation.
   */
  async function createConversation(
    type: Conversation['type'],
    fields: object,
  ): Promise<Conversation | null> {
    const isSame = sameSession()
    try {
      const answer = await apiSend<Conversation>('POST', '/people/conversations', {
        type,
        ...fields,
      })
      if (!isSame()) return null
      const conversation = withValidParticipants(fillDefaults(answer, conversationDefaults))
      if (!conversationOf(conversation.id)) {
        conversations.value = [conversation, ...conversations.value]
      }
      return conversation
    } catch (reason) {
      if (isSame()) conversationLoader.setError('create conversation', reason)
      return null
    }
  }

  /**
   * Returns false if the message couldn't be sent. A sent message appears in the chat when the hub
   * reports it by an event.
   */
  const sendMessage = (
    conversationId: string,
    content: string,
    type: ChatMessage['type'] = 'text',
    replyToId?: string,
  ): boolean => emit('people:chat:message', { conversationId, content, type, replyToId })

  function markAsRead(conversationId: string) {
    emit('people:chat:read', { conversationId })
    changeConversation(conversationId, { unreadCount: 0 })
  }

  function joinConversation(conversationId: string) {
    emit('people:chat:join', { conversationId })
    joinedId = activeConversationId.value = conversationId
    markAsRead(conversationId)
  }

  function leaveConversation(conversationId: string) {
    emit('people:chat:leave', { conversationId })
    if (joinedId === conversationId) joinedId = null
  }

  /** Deletes a conversation's messages for all its participants. Returns false if that failed. */
  async function clearMessages(conversationId: string): Promise<boolean> {
    const isSame = sameSession()
    try {
      const path = apiPath`/people/conversations/${conversationId}/messages`
      await apiSend('DELETE', path, null, { slow: true })
      if (isSame()) forgetMessages(conversationId)
      return true
    } catch (reason) {
      console.error('[PeopleStore] Error clearing messages:', reason)
      return false
    }
  }

  function forgetMessages(conversationId: string) {
    messages.set(conversationId, [])
    changeConversation(conversationId, { lastMessage: null, unreadCount: 0 })
  }

  function changeConversation(id: string, changes: Partial<Conversation>) {
    conversations.value = conversations.value.map((conversation) =>
      conversation.id === id ? { ...conversation, ...changes } : conversation,
    )
  }

  function changeMessage(
    conversationId: string,
    messageId: string,
    change: (message: ChatMessage) => ChatMessage,
  ) {
    const newestMessage = conversationOf(conversationId)?.lastMessage
    if (newestMessage?.id === messageId)
      changeConversation(conversationId, { lastMessage: change(newestMessage) })
    const loadedMessages = messages.get(conversationId)
    if (!loadedMessages) return
    messages.set(
      conversationId,
      loadedMessages.map((message) => (message.id === messageId ? change(message) : message)),
    )
  }

  onHubEvent<ChatMessage>('people:message', (message) => {
    const { conversationId, senderId, createdAt } = message
    reloadIfUnknown(senderId)
    const loadedMessages = messages.get(conversationId) ?? []
    if (loadedMessages.some(({ id }) => id === message.id)) return
    messages.set(conversationId, [...loadedMessages, message].slice(-MESSAGES_KEPT))

    const conversation = conversationOf(conversationId)
    // If the conversation is new, reload the list, because the event doesn't say who takes part in
    // it.
    if (!conversation) return void fetchConversations()
    const isUnread = conversationId !== joinedId && senderId !== myId()
    const unreadCount = (conversation.unreadCount ?? 0) + (isUnread ? 1 : 0)
    changeConversation(conversationId, { lastMessage: message, updatedAt: createdAt, unreadCount })
    conversations.value = [...conversations.value].sort(
      (one, other) => Date.parse(other.updatedAt) - Date.parse(one.updatedAt),
    )
  })

  onHubEvent<{ conversationId: string; userId: string; timestamp: string }>(
    'people:read',
    ({ conversationId, userId, timestamp }) => {
      const participants = conversationOf(conversationId)?.participants.map((participant) =>
        participant.userId === userId ? { ...participant, lastReadAt: timestamp } : participant,
      )
      if (participants) changeConversation(conversationId, { participants })
      // The user may have read the conversation on another device.
      if (userId === myId()) changeConversation(conversationId, { unreadCount: 0 })
    },
  )

  onHubEvent<ChatMessage>('people:message:edited', (editedMessage) =>
    changeMessage(editedMessage.conversationId, editedMessage.id, () => editedMessage),
  )
  onHubEvent<{ conversationId: string; messageId: string }>(
    'people:message:deleted',
    ({ conversationId, messageId }) =>
      changeMessage(conversationId, messageId, (message) => ({
        ...message,
        deletedAt: new Date().toISOString(),
        content: null,
      })),
  )
  onHubEvent<{ conversationId: string }>('people:messages:cleared', ({ conversationId }) =>
    forgetMessages(conversationId),
  )

  /** Reloads what has changed while the connection was down. */
  function catchUp() {
    if (joinedId) joinConversation(joinedId)
    const isSame = sameSession()
    void afterFirstScreen().then(() => {
      if (isSame()) void fetchConversations()
    })
  }
  onHubConnect(catchUp)
  if (hubOnline.value) catchUp()

  onSessionEnd(() => {
    conversations.value = []
    messages.clear()
    drafts.clear()
    activeConversationId.value = joinedId = null
  })

  return {
    ...presence,
    conversations,
    activeConversationId,
    messages,
    drafts,
    loading: computed(() => conversationLoader.loading.value || presence.loading.value),
    error: computed(() => conversationLoader.error.value ?? presence.error.value),
    activeConversation,
    activeMessages,
    unreadTotal,
    typingUsers,
    typingInActive,
    ...typingActions,
    fetchConversations,
    readMessages,
    fetchMessages,
    createConversation,
    sendMessage,
    markAsRead,
    joinConversation,
    leaveConversation,
    clearMessages,
  }
})
