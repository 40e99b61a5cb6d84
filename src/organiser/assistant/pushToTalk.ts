import { ref, watch, type Ref } from 'vue'
import { isTalking } from '@/calls/floor'
import { onHubConnect } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/sendNow'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import { AudioRecorder } from './voice/AudioRecorder'

/** People let go of the button with the last syllable. */
const LAST_SYLLABLE_MS = 200

/** A spoken request: the hub is sent the recording while it grows. */
export function pushToTalk(isProcessing: Ref<boolean>) {
  const isListening = ref(false)
  const recordingError = ref<string | null>(null)
  let recorder: AudioRecorder | null = null
  /** The microphone is being opened, or what it heard last is still on its way. */
  let changing = false
  let givenUp = 0
  /** The hub has only a part of this recording: the rest went to a connection that broke. */
  let isCut = false

  const emit = (event: string, ...payload: ArrayBuffer[]) =>
    useSocketStore().emit(event, ...payload)

  /** The hub carries out whatever it hears to be finished, so it isn't told that this recording ends. */
  function giveUp() {
    givenUp++
    recorder?.cancelRecording()
    isListening.value = false
    recordingError.value = null
  }

  function fail(text: string) {
    giveUp()
    recordingError.value = text
  }

  function createRecorder() {
    const created = new AudioRecorder({ sampleRate: 16_000, channelCount: 1 })
    created.on('audio-chunk', ({ data }) => {
      if (!emit('agent:voice:audio', data)) {
        console.warn('[AgentStore] Socket not connected, chunk not sent')
      }
    })
    created.on('error', (error) => fail(error.message || 'Failed to start recording'))
    created.on('permission-denied', () =>
      fail('Microphone permission denied. Please allow microphone access.'),
    )
    return created
  }

  // What went wrong is over once the hub is back, or works on another request.
  const forget = () => {
    recordingError.value = null
  }
  onHubConnect(() => {
    isCut = true
    forget()
  })
  watch(isProcessing, (processing) => processing && forget())

  // What is said in a call is none of the assistant's business.
  watch(isTalking, (talking) => talking && isListening.value && giveUp(), { flush: 'sync' })

  /** Whoever was gone before the microphone was granted isn't heard. */
  async function startListening(isWanted = () => true) {
    if (isListening.value || changing) {
      console.warn('[AgentStore] Already listening')
      return
    }
    if (!useSocketStore().connected) {
      return fail(isCloudMode() ? ONLY_AT_HOME : 'Not connected to server')
    }
    if (!AudioRecorder.isSupported()) return fail('Audio recording not supported in this browser')
    recordingError.value = null
    recorder ??= createRecorder()
    const before = givenUp
    changing = true
    try {
      await recorder.startRecording()
      if (before !== givenUp || !isWanted()) return recorder.cancelRecording()
      isListening.value = true
      isCut = !emit('agent:voice:start')
    } catch {
      // The recorder has told why.
    } finally {
      changing = false
    }
  }

  async function stopListening() {
    if (!recorder) {
      console.warn('[AgentStore] No audio recorder instance')
      isListening.value = false
      return
    }
    if (!isListening.value) {
      console.warn('[AgentStore] Not currently listening')
      return
    }
    isListening.value = false
    const before = givenUp
    changing = true
    await new Promise((resolve) => setTimeout(resolve, LAST_SYLLABLE_MS))
    await recorder.stopRecording()
    changing = false
    if (before !== givenUp || (!isCut && emit('agent:voice:stop'))) return
    fail('Connection lost. Please try again.')
    isProcessing.value = false
  }

  function cancelRecording() {
    console.log('[AgentStore] Force cancelling recording')
    giveUp()
    isProcessing.value = false
  }

  onSessionEnd(giveUp)

  return { isListening, recordingError, startListening, stopListening, cancelRecording }
}
