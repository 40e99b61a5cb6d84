import { defineStore } from 'pinia'
import { ref } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'

export type VoiceState = 'idle' | 'listening' | 'processing' | 'speaking'

/** The conversation with the hub's assistant, as the hub tells it. */
export const usePanelVoiceStore = defineStore('panelVoice', () => {
  const voiceState = ref<VoiceState>('idle')
  const voiceTranscript = ref('')
  const voiceResponse = ref('')

  onHubEvent('touch:voice:wake_word', () => {
    voiceState.value = 'listening'
  })
  onHubEvent<{ state: VoiceState; transcript?: string; response?: string }>(
    'touch:voice:state',
    ({ state, transcript, response }) => {
      voiceState.value = state
      // An answer belongs to its question: the next one must not stand beside it.
      if (transcript !== undefined) voiceResponse.value = ''
      voiceTranscript.value = transcript ?? voiceTranscript.value
      voiceResponse.value = response ?? voiceResponse.value
    },
  )

  // Nobody tells any more how a conversation went on that was cut off. Its microphone must not have the
  // hub hear a room in which others talk by now.
  onHubConnect(() => {
    voiceState.value = 'idle'
  })

  return { voiceState, voiceTranscript, voiceResponse }
})
