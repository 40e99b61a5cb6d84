import { defineStore } from 'pinia'
import { createAgentChat } from './createAgentChat'
import { createLocalAgentConfig } from './createLocalAgentConfig'
import { createAlwaysListening } from './createAlwaysListening'
import { createPushToTalk } from './createPushToTalk'
import { createWakeWordListener } from './createWakeWordListener'

/**
 * The household's voice assistant. It runs on the hub; this store sends it typed and spoken
 * requests and keeps the chat.
 */
export const useAgentStore = defineStore('agent', () => {
  const chat = createAgentChat()
  const settings = createLocalAgentConfig()
  const speech = createPushToTalk(chat.isProcessing)
  const cycle = createAlwaysListening({ ...speech, isProcessing: chat.isProcessing })

  function enableAlwaysListening() {
    cycle.alwaysListening.value = true
    settings.config.value.wakeWord = 'hey yavo'
  }

  return {
    ...chat,
    ...settings,
    ...speech,
    ...cycle,
    enableAlwaysListening,
    ...createWakeWordListener(),
  }
})
