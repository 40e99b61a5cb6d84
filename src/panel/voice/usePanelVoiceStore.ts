import { defineStore } from 'pinia'
import { ref } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'

export type VoiceState = 'idle' | 'listening' | 'processing' | 'speaking'

/** The conversation with the hub's voice assistant, as the hub reports it. */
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
      // A transcript means that the user has asked something new, so clear the reply to the
      // previous question.
      if (transcript !== undefined) voiceResponse.value = ''
      voiceTranscript.value = transcript ?? voiceTranscript.value
      voiceResponse.value = response ?? voiceResponse.value
    },
  )

  // After a reconnect, the hub sends nothing more about a conversation that was interrupted. End
  // it, so that the microphone is turned off: others may be talking in the room by now.
  onHubConnect(() => {
    voiceState.value = 'idle'
  })

  return { voiceState, voiceTranscript, voiceResponse }
})
