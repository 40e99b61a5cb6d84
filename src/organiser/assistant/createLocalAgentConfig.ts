import { ref } from 'vue'
import { readStored, writeStored } from '@/core/storage'
import type { AgentLocalConfig } from './types'

const STORAGE_KEY = 'agentConfig'

const defaults: AgentLocalConfig = {
  enabled: true,
  wakeWord: 'ok nabu',
  language: 'en',
  voice: 'en_US-lessac-medium',
  autoListen: false,
  confirmActions: true,
}

/** The assistant's settings that are stored on this device. */
export function createLocalAgentConfig() {
  const config = ref({ ...defaults })

  function loadConfig() {
    try {
      merge(JSON.parse(readStored(STORAGE_KEY) ?? '{}') as Partial<AgentLocalConfig>)
    } catch (error) {
      console.error('[AgentStore] Error loading config:', error)
    }
  }

  function updateConfig(changes: Partial<AgentLocalConfig>) {
    merge(changes)
    writeStored(STORAGE_KEY, JSON.stringify(config.value))
  }

  /**
   * Copies only known fields. Older versions stored the provider's API key here, which must not
   * stay on the device.
   */
  function merge(changes: Partial<AgentLocalConfig>) {
    const validFields = Object.entries(changes).filter(
      ([name, value]) => typeof value === typeof defaults[name as keyof AgentLocalConfig],
    )
    config.value = { ...config.value, ...Object.fromEntries(validFields) }
  }

  loadConfig()
  return { config, loadConfig, updateConfig }
}
