/*
 * Keeps a spoken dialogue going without a button. Switching it on, a reconnect or the end of
 * processing schedules a recording, which is stopped after 8 seconds at the latest. The stop leads
 * to processing, whose end schedules the next round.
 */
import { ref, watch, type Ref } from 'vue'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'

const START_DELAY_MS = 500
const RESTART_DELAY_MS = 1500
const LONGEST_REQUEST_MS = 8000

interface Speech {
  isListening: Ref<boolean>
  isProcessing: Ref<boolean>
  startListening: () => Promise<void>
  stopListening: () => Promise<void>
  cancelRecording: () => void
}

/**
 * Starts the next recording by itself after each response, so the user needn't press the button.
 */
export function createAlwaysListening(speech: Speech) {
  const { isListening, isProcessing } = speech
  const alwaysListening = ref(false)
  const socket = useSocketStore()
  let startTimeout: ReturnType<typeof setTimeout> | undefined
  let stopTimeout: ReturnType<typeof setTimeout> | undefined

  function schedule(delay: number) {
    // Keeps one start pending at most, since several watchers can ask for one.
    clearTimeout(startTimeout)
    startTimeout = setTimeout(async () => {
      // Checked after the delay, because the user may have switched this off or begun a recording
      // meanwhile.
      if (!alwaysListening.value || isListening.value || isProcessing.value) return
      if (!socket.connected) return
      await speech.startListening()
      // `startListening` can also return without recording, for example when the microphone is
      // denied.
      if (isListening.value) stopTimeout = setTimeout(speech.stopListening, LONGEST_REQUEST_MS)
    }, delay)
  }

  watch([alwaysListening, () => socket.connected], ([on]) => on && schedule(START_DELAY_MS))
  watch(isProcessing, (processing) => {
    if (!processing && alwaysListening.value && !isListening.value) schedule(RESTART_DELAY_MS)
  })
  // Otherwise the timer of a recording that ended early would cut off the next one.
  watch(isListening, (listening) => listening || clearTimeout(stopTimeout))

  function disableAlwaysListening() {
    alwaysListening.value = false
    clearTimeout(startTimeout)
    clearTimeout(stopTimeout)
    // Cancels instead of stopping, because a stop would send the unfinished request.
    if (isListening.value) speech.cancelRecording()
  }
  onSessionEnd(disableAlwaysListening)

  return { alwaysListening, disableAlwaysListening }
}
