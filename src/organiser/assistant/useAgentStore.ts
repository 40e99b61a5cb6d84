import { defineStore } from 'pinia'
import { agentChat } from './agentChat'
import { agentConfig } from './agentConfig'
import { alwaysListening } from './alwaysListening'
import { pushToTalk } from './pushToTalk'
import { wakeWord } from './wakeWord'

/**
 * The household's voice assistant. It runs on the hub; this store sends it typed and spoken
 * requests and keeps the chat.
 */
export const useAgentStore = defineStore('agent', () => {
  const chat = agentChat()
  const settings = agentConfig()
  const speech = pushToTalk(chat.isProcessing)
  const cycle = alwaysListening({ ...speech, isProcessing: chat.isProcessing })

  function enableAlwaysListening() {
    cycle.alwaysListening.value = true
    settings.config.value.wakeWord = 'hey yavo'
  }

  return { ...chat, ...settings, ...speech, ...cycle, enableAlwaysListening, ...wakeWord() }
})
