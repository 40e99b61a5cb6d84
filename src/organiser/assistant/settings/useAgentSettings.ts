import { isRecord, withDefaults } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import type { AgentConfig, AgentLocalConfig } from '../types'
import { useAgentStore } from '../useAgentStore'

export interface AgentForm extends AgentLocalConfig {
  /** The key for the provider's service. It is never kept on this device. */
  geminiApiKey: string
}

const recordDefaults: AgentConfig = {
  geminiApiKey: '',
  language: 'en',
  voiceEnabled: true,
  ttsVoice: 'en_US-lessac-medium',
  wakeWord: 'hey_yavo',
  autoListen: true,
  confirmActions: true,
}

/** The hub's record of the assistant, and this device's copy of it. */
export function useAgentSettings() {
  const agent = useAgentStore()
  const remembered = agent.config

  return useSettingsForm<AgentForm>({
    // The device writes its wake word with a blank.
    initial: {
      ...remembered,
      wakeWord: remembered.wakeWord.replaceAll(' ', '_'),
      geminiApiKey: '',
    },
    async load() {
      const answer = await apiJson('/agent/config')
      if (!isRecord(answer)) throw new Error('The hub did not answer with its settings')
      const record = withDefaults(answer as unknown as AgentConfig, recordDefaults)
      return {
        enabled: record.voiceEnabled,
        wakeWord: record.wakeWord || recordDefaults.wakeWord,
        language: record.language || recordDefaults.language,
        voice: record.ttsVoice || recordDefaults.ttsVoice,
        autoListen: record.autoListen,
        confirmActions: record.confirmActions,
        geminiApiKey: record.geminiApiKey,
      }
    },
    async save({ geminiApiKey, ...local }) {
      const { enabled: voiceEnabled, voice: ttsVoice, ...same } = local
      const record: AgentConfig = { geminiApiKey, voiceEnabled, ttsVoice, ...same }
      await apiSend('POST', '/agent/config', record)
      agent.updateConfig(local)
    },
    saved: () => 'Agent settings saved successfully',
  })
}
