import { isRecord, fillDefaults } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import type { AgentConfig } from './types'

export const wakeWords = [
  { value: 'ok_nabu', label: 'OK Nabu' },
  { value: 'hey_yavo', label: 'Hey Yavo' },
  { value: 'hey_jarvis', label: 'Hey Jarvis' },
  { value: 'alexa', label: 'Alexa' },
  { value: 'hey_google', label: 'Hey Google' },
]

const defaults: AgentConfig = {
  geminiApiKey: '',
  language: 'en',
  voiceEnabled: true,
  ttsVoice: 'en_US-lessac-medium',
  wakeWord: 'hey_yavo',
  autoListen: true,
  confirmActions: true,
}

export async function fetchAgentConfig(): Promise<AgentConfig> {
  const answer = await apiJson('/agent/config')
  if (!isRecord(answer)) throw new Error('Unexpected response from the hub')
  // Return only the known settings. The settings form sends everything that it has loaded back to
  // the hub, so it must not get other fields, such as the record's id.
  const knownFields = Object.keys(defaults).map((name) => [name, answer[name]])
  const record = fillDefaults<AgentConfig>(Object.fromEntries(knownFields), defaults)
  return {
    ...record,
    wakeWord: record.wakeWord || defaults.wakeWord,
    language: record.language || defaults.language,
    ttsVoice: record.ttsVoice || defaults.ttsVoice,
  }
}
