import { apiSend } from '@/core/transport'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import { readHubConfig } from '../hubConfig'
import type { AgentConfig, AgentLocalConfig } from '../types'
import { useAgentStore } from '../useAgentStore'

export interface AgentForm extends AgentLocalConfig {
  /** The key for the provider's service. It is never kept on this device. */
  geminiApiKey: string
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
      const { voiceEnabled: enabled, ttsVoice: voice, ...same } = await readHubConfig()
      return { enabled, voice, ...same }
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
