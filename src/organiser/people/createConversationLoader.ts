import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { conversationDefaults, withValidParticipants } from './conversations'
import type { Conversation } from './types'

/** Requests the list of conversations. Doesn't throw: after a failure `error` has the message. */
export function createConversationLoader() {
  const error = ref<string | null>(null)
  const loading = ref(false)
  const latest = latestWins()

  function setError(action: string, reason: unknown) {
    error.value = (reason as Error).message || `Failed to ${action}`
    console.error(`[PeopleStore] Failed to ${action}:`, reason)
  }

  /** Returns null if the request failed, or if a later one has been started meanwhile. */
  async function readConversations(): Promise<Conversation[] | null> {
    const isLatest = latest()
    loading.value = true
    error.value = null
    try {
      const answer = await apiJson('/people/conversations')
      const records = parseRecords<Conversation>(answer, 'id', conversationDefaults)
      return isLatest() ? records.map(withValidParticipants) : null
    } catch (reason) {
      if (isLatest()) setError('fetch conversations', reason)
      return null
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  onSessionEnd(() => {
    latest.drop()
    loading.value = false
    error.value = null
  })

  return { error, loading, setError, readConversations }
}
