import { computed, ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { textOf } from './conversations'
import { usePeopleStore } from './usePeopleStore'

/**
 * What there is to read in a conversation. It is read from the hub when the conversation opens, and
 * after every lost connection: what was written meanwhile is in no event.
 */
export function useMessages(id: () => string | undefined) {
  const store = usePeopleStore()
  const isReading = ref(false)
  const held = computed(() => store.messages.get(id() ?? ''))
  const messages = computed(() => held.value?.filter((message) => textOf(message)) ?? [])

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
    isLoading: computed(() => isReading.value && !held.value),
    hasFailed: computed(() => !isReading.value && !held.value),
  }
}
