import { useIntervalFn, whenever } from '@vueuse/core'
import { onScopeDispose, reactive } from 'vue'
import { latestWins } from '@/core/async'
import { closeMicrophone, openMicrophone } from '@/media/audio/microphone'
import { isTalking } from '../talks'

/**
 * The hub expects WebM, so every recording is sent as this type, even if the browser can't record
 * WebM and has used another format.
 */
const MIME_TYPE = 'audio/webm'

/**
 * Records a clip of speech. The clip is kept until the next recording begins. Recording stops when
 * the component is unmounted.
 */
export function useClipRecorder() {
  const startAttempts = latestWins()
  let recorder: MediaRecorder | undefined
  const ticker = useIntervalFn(() => recording.seconds++, 1000, { immediate: false })

  const recording = reactive({
    isRunning: false,
    seconds: 0,
    clip: null as Blob | null,

    /** Throws if the microphone can't be opened. */
    async start() {
      if (recording.isRunning) return
      recording.clear()
      recorder = undefined
      const isLatest = startAttempts()
      const stream = await openMicrophone({ audio: true })
      if (!isLatest()) return closeMicrophone(stream)
      try {
        record(stream)
      } catch (error) {
        closeMicrophone(stream)
        throw error
      }
    },
    stop() {
      startAttempts.drop()
      ticker.pause()
      recording.isRunning = false
      if (recorder?.state === 'recording') recorder.stop()
    },
    clear() {
      recording.clip = null
      recording.seconds = 0
    },
  })

  function record(stream: MediaStream) {
    // Ask for WebM, because Firefox records Ogg by default.
    const mimeType = MediaRecorder.isTypeSupported(MIME_TYPE) ? MIME_TYPE : undefined
    const newRecorder = new MediaRecorder(stream, { mimeType })
    recorder = newRecorder
    newRecorder.ondataavailable = ({ data }) => {
      if (recorder === newRecorder && data.size > 0) {
        recording.clip = new Blob([data], { type: MIME_TYPE })
      }
    }
    // The recorder also stops by itself when the microphone is unplugged. So `recording.stop` is
    // called here as well, to stop the timer.
    newRecorder.onstop = () => {
      closeMicrophone(stream)
      if (recorder === newRecorder) recording.stop()
    }
    newRecorder.start()
    recording.isRunning = true
    ticker.resume()
  }

  // Stop recording when a call begins, because the call isn't meant for the whole house.
  whenever(isTalking, recording.stop)
  onScopeDispose(recording.stop)
  return recording
}
