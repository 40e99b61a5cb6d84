import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, ref, type Ref } from 'vue'
import { latestWins } from '@/core/async'
import { openQrReader, type QrReader } from './qrReader'

const SCAN_INTERVAL_MS = 500

/**
 * Shows the rear camera in a video element and looks for QR codes. `onFound` is called once for each
 * code. It isn't called again while the same code stays in view, even if the camera is restarted.
 */
export function useQrCamera(
  video: Readonly<Ref<HTMLVideoElement | null>>,
  onFound: (text: string) => void,
) {
  const isRefused = ref(false)
  const openings = latestWins()
  let stream: MediaStream | undefined
  let reader: QrReader | undefined
  let seen: string | undefined
  let isLooking = false

  const timer = useIntervalFn(scan, SCAN_INTERVAL_MS, { immediate: false })

  async function start() {
    if (!video.value) return
    const isLatest = openings()
    isRefused.value = false
    try {
      // Over plain HTTP, browsers have no `mediaDevices`, so this throws.
      const opened = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: 'environment' },
      })
      if (!isLatest() || !video.value) return close(opened)
      stream = opened
      video.value.srcObject = opened
      timer.resume()
    } catch (error) {
      console.warn('[QrCamera] The camera did not open:', error)
      if (isLatest()) isRefused.value = true
    }
  }

  function stop() {
    openings.drop()
    timer.pause()
    close(stream)
    stream = undefined
    if (video.value) video.value.srcObject = null
  }

  const close = (opened?: MediaStream) => opened?.getTracks().forEach((track) => track.stop())

  async function scan() {
    if (isLooking || !video.value?.videoWidth) return
    isLooking = true
    try {
      reader ??= await openQrReader()
      const [code] = await reader.detect(video.value)
      if (!stream || code?.rawValue === seen) return
      seen = code?.rawValue
      if (seen) onFound(seen)
    } catch (error) {
      console.warn('[QrCamera] The picture could not be read:', error)
    } finally {
      isLooking = false
    }
  }

  onScopeDispose(stop)
  return { start, stop, isRefused }
}
