import { useDocumentVisibility } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { useAuthStore } from '@/core/useAuthStore'
import { hasFile } from './attachments'
import { textOf } from './conversations'
import type { Conversation } from './types'
import { usePeopleStore } from './usePeopleStore'

/**
 * The messages of a conversation. They are loaded when it opens and after every reconnect, because
 * no event reports what was sent while the connection was down.
 */
export function useMessages(id: () => string | undefined) {
  const store = usePeopleStore()
  const isReading = ref(false)
  const loadedMessages = computed(() => store.messages.get(id() ?? ''))
  const messages = computed(
    () => loadedMessages.value?.filter((message) => textOf(message) || hasFile(message)) ?? [],
  )

  async function load() {
    const conversationId = id()
    if (!conversationId) return
    isReading.value = true
    await store.fetchMessages(conversationId)
    isReading.value = false
  }
  watch(id, load, { immediate: true })
  onHubConnect(() => void load())

  return {
    messages,
    load,
    isLoading: computed(() => isReading.value && !loadedMessages.value),
    hasFailed: computed(() => !isReading.value && !loadedMessages.value),
  }
}

/**
 * Marks a conversation as read when it is shown, and again for each new message while it is in
 * view.
 */
export function useMarkAsRead(
  conversation: () => Conversation | undefined,
  isInView: () => boolean = () => true,
) {
  const store = usePeopleStore()
  const pageVisibility = useDocumentVisibility()
  const newestUnread = computed(() => {
    const { unreadCount, lastMessage } = conversation() ?? {}
    if (pageVisibility.value !== 'visible' || !isInView()) return null
    return unreadCount || (lastMessage?.senderId !== useAuthStore().user?.id && lastMessage?.id)
  })
  watch(newestUnread, (unread) => unread && store.markAsRead(conversation()!.id), {
    immediate: true,
  })
}
