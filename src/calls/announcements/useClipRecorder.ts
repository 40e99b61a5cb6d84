import { useIntervalFn, whenever } from '@vueuse/core'
import { onScopeDispose, reactive } from 'vue'
import { latestWins } from '@/core/async'
import { closeMicrophone, openMicrophone } from '@/media/audio/microphone'
import { isTalking } from '../floor'

/** What the hub expects. Browsers that can't record it send their own format under this name. */
const TYPE = 'audio/webm'

/** Records a clip of speech, which stays until the next one begins. Ends with its component. */
export function useClipRecorder() {
  const attempt = latestWins()
  let recorder: MediaRecorder | undefined
  const ticker = useIntervalFn(() => recording.seconds++, 1000, { immediate: false })

  const recording = reactive({
    isRunning: false,
    seconds: 0,
    clip: null as Blob | null,

    /** Raises why the microphone can't be had. */
    async start() {
      if (recording.isRunning) return
      recording.forget()
      recorder = undefined
      const isLatest = attempt()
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
      attempt.drop()
      ticker.pause()
      recording.isRunning = false
      if (recorder?.state === 'recording') recorder.stop()
    },
    forget() {
      recording.clip = null
      recording.seconds = 0
    },
  })

  function record(stream: MediaStream) {
    // Left to itself, Firefox records Ogg.
    const mimeType = MediaRecorder.isTypeSupported(TYPE) ? TYPE : undefined
    const current = new MediaRecorder(stream, { mimeType })
    recorder = current
    current.ondataavailable = ({ data }) => {
      if (recorder === current && data.size > 0) {
        recording.clip = new Blob([data], { type: TYPE })
      }
    }
    // A recorder also stops when the microphone is unplugged.
    current.onstop = () => {
      closeMicrophone(stream)
      if (recorder === current) recording.stop()
    }
    current.start()
    recording.isRunning = true
    ticker.resume()
  }

  // A talk that begins meanwhile is not for the whole house.
  whenever(isTalking, recording.stop)
  onScopeDispose(recording.stop)
  return recording
}
