import { apiSend } from '@/core/transport'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import { fetchAgentConfig } from '../hubAgentConfig'
import type { AgentConfig, AgentLocalConfig } from '../types'
import { useAgentStore } from '../useAgentStore'

export interface AgentForm extends AgentLocalConfig {
  /**
   * The API key for the provider's service. It is only sent to the hub, never stored on this
   * device.
   */
  geminiApiKey: string
}

/**
 * The form for the assistant's settings. They are saved on the hub, and a copy without the API key
 * on this device.
 */
export function useAgentSettings() {
  const agent = useAgentStore()
  const localConfig = agent.config

  return useSettingsForm<AgentForm>({
    // The form uses the hub's names for the wake words, which have underscores. This device's
    // default has a space instead.
    initial: {
      ...localConfig,
      wakeWord: localConfig.wakeWord.replaceAll(' ', '_'),
      geminiApiKey: '',
    },
    async load() {
      const { voiceEnabled: enabled, ttsVoice: voice, ...otherSettings } = await fetchAgentConfig()
      return { enabled, voice, ...otherSettings }
    },
    async save({ geminiApiKey, ...local }) {
      const { enabled: voiceEnabled, voice: ttsVoice, ...otherSettings } = local
      const record: AgentConfig = { geminiApiKey, voiceEnabled, ttsVoice, ...otherSettings }
      await apiSend('POST', '/agent/config', record)
      agent.updateConfig(local)
    },
    successText: () => 'Agent settings saved successfully',
  })
}
