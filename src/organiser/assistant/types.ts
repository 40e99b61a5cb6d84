export interface AgentMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  timestamp: Date | string
  /** What the hub recognized the request as, and how sure it was, from 0 to 1. */
  intent?: string
  confidence?: number
}

/** The settings that this device stores. The hub has a record of its own, `AgentConfig`. */
export interface AgentLocalConfig {
  enabled: boolean
  wakeWord: string
  language: string
  voice: string
  autoListen: boolean
  confirmActions: boolean
}

export interface AgentConversation {
  id: string
  messages?: AgentMessage[]
}

/** The assistant's settings on the hub. */
export interface AgentConfig {
  geminiApiKey: string
  language: string
  voiceEnabled: boolean
  ttsVoice: string
  wakeWord: string
  autoListen: boolean
  confirmActions: boolean
}
