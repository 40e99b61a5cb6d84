import { ref, watch, type Ref } from 'vue'
import { isTalking } from '@/calls/talks'
import { onHubConnect } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/emitOrThrow'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import { AudioRecorder } from './voice/AudioRecorder'

/** Go on recording for a moment, because people release the button during the last syllable. */
const STOP_DELAY_MS = 200

/** Records a spoken request and sends it to the hub piece by piece while the user speaks. */
export function createPushToTalk(isProcessing: Ref<boolean>) {
  const isListening = ref(false)
  const recordingError = ref<string | null>(null)
  let recorder: AudioRecorder | null = null
  /**
   * True while the microphone is being opened, or while the end of a recording is still being sent.
   */
  let isBusy = false
  let cancelCount = 0
  /**
   * True if the connection broke during the recording. The hub then has only a part of the request,
   * and must not carry it out.
   */
  let isIncomplete = false

  const emit = (event: string, ...payload: ArrayBuffer[]) =>
    useSocketStore().emit(event, ...payload)

  /**
   * Cancels the recording without sending `agent:voice:stop`, because the hub would then carry out
   * what it has heard so far.
   */
  function cancel() {
    cancelCount++
    recorder?.cancelRecording()
    isListening.value = false
    recordingError.value = null
  }

  function fail(text: string) {
    cancel()
    recordingError.value = text
  }

  function createRecorder() {
    const newRecorder = new AudioRecorder({ sampleRate: 16_000, channelCount: 1 })
    newRecorder.on('audio-chunk', ({ data }) => {
      if (!emit('agent:voice:audio', data)) {
        console.warn('[AgentStore] Socket not connected, chunk not sent')
      }
    })
    newRecorder.on('error', (error) => fail(error.message || 'Failed to start recording'))
    newRecorder.on('permission-denied', () =>
      fail('Microphone permission denied. Please allow microphone access.'),
    )
    return newRecorder
  }

  // An error message is outdated when the connection is back, or when the next request is being
  // processed.
  const clearError = () => {
    recordingError.value = null
  }
  onHubConnect(() => {
    isIncomplete = true
    clearError()
  })
  watch(isProcessing, (processing) => processing && clearError())

  // Cancel the recording when a call begins, because what the user says in the call isn't meant for
  // the assistant.
  watch(isTalking, (talking) => talking && isListening.value && cancel(), { flush: 'sync' })

  /**
   * `isWanted` is called once the browser has allowed the microphone. It returns false if the user
   * has left the page meanwhile, and then nothing is recorded.
   */
  async function startListening(isWanted = () => true) {
    if (isListening.value || isBusy) {
      console.warn('[AgentStore] Already listening')
      return
    }
    if (!useSocketStore().connected) {
      return fail(isCloudMode() ? ONLY_AT_HOME : 'Not connected to server')
    }
    if (!AudioRecorder.isSupported()) return fail('Audio recording not supported in this browser')
    recordingError.value = null
    recorder ??= createRecorder()
    const oldCancelCount = cancelCount
    isBusy = true
    try {
      await recorder.startRecording()
      if (oldCancelCount !== cancelCount || !isWanted()) return recorder.cancelRecording()
      isListening.value = true
      isIncomplete = !emit('agent:voice:start')
    } catch {
      // The recorder's `error` event has already shown the reason.
    } finally {
      isBusy = false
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
    const oldCancelCount = cancelCount
    isBusy = true
    await new Promise((resolve) => setTimeout(resolve, STOP_DELAY_MS))
    await recorder.stopRecording()
    isBusy = false
    if (oldCancelCount !== cancelCount || (!isIncomplete && emit('agent:voice:stop'))) return
    fail('Connection lost. Please try again.')
    isProcessing.value = false
  }

  function cancelRecording() {
    console.log('[AgentStore] Force cancelling recording')
    cancel()
    isProcessing.value = false
  }

  onSessionEnd(cancel)

  return { isListening, recordingError, startListening, stopListening, cancelRecording }
}
