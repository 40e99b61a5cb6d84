export interface AgentMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  timestamp: Date | string
  /** What the hub took the request for, and how sure it was, from 0 to 1. */
  intent?: string
  confidence?: number
}

/** The assistant's settings as this device keeps them. The hub has its own record. */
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

/** The hub's record of the assistant. */
export interface AgentConfig {
  geminiApiKey: string
  language: string
  voiceEnabled: boolean
  ttsVoice: string
  wakeWord: string
  autoListen: boolean
  confirmActions: boolean
}
