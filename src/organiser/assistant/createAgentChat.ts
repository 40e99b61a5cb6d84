/*
 * Holds the assistant's chat and exchanges messages with the hub. Typed and spoken requests leave
 * through the socket, and the answers come back as hub events that add messages or replace the
 * whole conversation. `isProcessing` links the two directions: a sent request sets it, and a
 * response, an error or the timeout clears it. Saved conversations are read over HTTP instead.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/emitOrThrow'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { enqueueAudio } from '@/media/audio/audioQueue'
import type { AgentConversation, AgentMessage } from './types'

const RESPONSE_TIMEOUT_MS = 45_000
/**
 * Older messages are dropped to save memory, because a wall tablet keeps the page open for months.
 */
const MESSAGES_KEPT = 200

/** The chat with the assistant: its messages, and the requests that are typed. */
export function createAgentChat() {
  // A shallow ref notices only a new array, so messages must be added by replacing the array, not
  // with `push`.
  const messages = shallowRef<AgentMessage[]>([])
  const currentConversation = shallowRef<AgentConversation | null>(null)
  const isProcessing = ref(false)
  /** The text in the field. The assistant's page, the drawer and the small chat share it. */
  const draft = ref('')
  const hasMessages = computed(() => messages.value.length > 0)
  const lastMessage = computed(() => messages.value.at(-1) ?? null)

  const conversationReads = latestWins()
  let responseTimeout: ReturnType<typeof setTimeout> | undefined
  let lastId = 0

  function addMessage(message: AgentMessage) {
    // With 200 messages present, the new one makes 201 and the oldest is dropped.
    messages.value = [...messages.value, message].slice(-MESSAGES_KEPT)
  }

  function addText(role: AgentMessage['role'], content: string) {
    // Keeps ids unique when two texts are added in the same millisecond: if the last id was 1000
    // and the clock still says 1000, the next id is 1001.
    lastId = Math.max(Date.now(), lastId + 1)
    addMessage({ id: `msg_${lastId}`, role, content, timestamp: new Date() })
  }

  /** Returns false if the message couldn't be sent. The chat then shows why. */
  function sendMessage(text: string): boolean {
    // The user's text is added only after a successful `emit`. Otherwise the chat shows just the
    // reason, and the caller can keep the text because of the `false`.
    if (!useSocketStore().emit('agent:message', { message: text })) {
      console.error('[AgentStore] Socket not connected')
      isProcessing.value = false
      addText(
        'assistant',
        isCloudMode() ? ONLY_AT_HOME : 'Not connected to server. Please refresh the page.',
      )
      return false
    }
    addText('user', text)
    isProcessing.value = true
    return true
  }

  function onTimeout() {
    console.warn('[AgentStore] Message timeout - resetting processing state')
    isProcessing.value = false
    addText('assistant', 'Request timed out. Please try again.')
  }

  // If the hub doesn't respond to a typed or spoken request, stop waiting after a while, because
  // the user can't send another request while `isProcessing` is true.
  watch(
    isProcessing,
    (processing) => {
      // Runs synchronously, so that a change to false and back to true within one tick still
      // restarts the 45 seconds. A batched watcher would see no change and leave the old timer
      // running. Setting true again while it is already true doesn't extend the wait.
      clearTimeout(responseTimeout)
      if (processing) responseTimeout = setTimeout(onTimeout, RESPONSE_TIMEOUT_MS)
    },
    { flush: 'sync' },
  )

  function sendVoiceInput(audio: unknown) {
    if (useSocketStore().emit('agent:voice', { audio })) isProcessing.value = true
    else console.error('[AgentStore] Socket not connected')
  }

  function resetProcessing() {
    isProcessing.value = false
    console.log('[AgentStore] Processing state manually reset')
  }

  function clearConversation() {
    // A conversation that is still loading must not fill the chat again after it was cleared.
    conversationReads.drop()
    showConversation(null)
    isProcessing.value = false
  }

  function showConversation(conversation: AgentConversation | null) {
    currentConversation.value = conversation
    // Replaces the list without shortening it. The limit applies when the next message is added.
    messages.value = conversation?.messages ?? []
  }

  async function loadHistory(): Promise<AgentConversation[]> {
    try {
      // An empty answer counts as an empty history.
      return parseRecords<AgentConversation>((await apiJson('/agent/conversations')) ?? [], 'id')
    } catch (error) {
      console.error('[AgentStore] Error loading history:', error)
      return []
    }
  }

  async function loadConversation(id: string) {
    // If the user opens conversation A and then B, a late answer for A is ignored. After an error
    // the chat keeps what it showed.
    const isLatest = conversationReads()
    try {
      const conversation = await apiJson<AgentConversation>(apiPath`/agent/conversations/${id}`)
      if (isLatest()) showConversation(conversation)
    } catch (error) {
      console.error('[AgentStore] Error loading conversation:', error)
    }
  }

  onHubEvent<{ message?: AgentMessage } | null>('agent:response', (response) => {
    // A response without a message doesn't end the wait, so the timeout still applies.
    if (!response?.message) {
      console.warn('[AgentStore] Invalid response format:', response)
      return
    }
    addMessage(response.message)
    isProcessing.value = false
  })
  // The hub can also start the wait with this event, and the timeout then runs as for a typed
  // request.
  onHubEvent<{ isTyping: boolean }>('agent:typing', ({ isTyping }) => {
    isProcessing.value = isTyping
  })
  onHubEvent<{ error: string }>('agent:error', ({ error }) => {
    isProcessing.value = false
    addText('assistant', `Error: ${error}`)
  })
  onHubEvent<{ conversation: AgentConversation }>('agent:conversation', ({ conversation }) =>
    showConversation(conversation),
  )
  onHubEvent<{ url: string }>('agent:tts', ({ url }) => {
    enqueueAudio(url).catch((error: unknown) =>
      console.warn('[AgentStore] TTS playback error:', error),
    )
  })

  // Neither the messages nor a half-typed text may be left for the next user.
  onSessionEnd(() => {
    clearConversation()
    draft.value = ''
  })

  return {
    messages,
    currentConversation,
    isProcessing,
    draft,
    hasMessages,
    lastMessage,
    addMessage,
    sendMessage,
    sendVoiceInput,
    resetProcessing,
    clearConversation,
    loadHistory,
    loadConversation,
  }
}
