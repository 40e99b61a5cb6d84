import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, ref, type Ref } from 'vue'
import { latestWins } from '@/core/async'
import { openQrReader, type QrReader } from './qrReader'

const SCAN_INTERVAL_MS = 500

/**
 * Shows the rear camera in a video element and looks for QR codes. `onFound` is called once for
 * each code. It isn't called again while the same code stays in view, even if the camera is
 * restarted.
 */
export function useQrCamera(
  video: Readonly<Ref<HTMLVideoElement | null>>,
  onFound: (text: string) => void,
) {
  const isCameraRefused = ref(false)
  const openings = latestWins()
  let stream: MediaStream | undefined
  let reader: QrReader | undefined
  let lastCode: string | undefined
  let isScanning = false

  const timer = useIntervalFn(scan, SCAN_INTERVAL_MS, { immediate: false })

  async function start() {
    if (!video.value) return
    const isLatest = openings()
    isCameraRefused.value = false
    try {
      // Over plain HTTP, browsers have no `mediaDevices`. This line then throws, and the camera
      // counts as refused.
      const newStream = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: 'environment' },
      })
      if (!isLatest() || !video.value) return closeStream(newStream)
      stream = newStream
      video.value.srcObject = newStream
      timer.resume()
    } catch (error) {
      console.warn('[QrCamera] The camera did not open:', error)
      if (isLatest()) isCameraRefused.value = true
    }
  }

  function stop() {
    openings.drop()
    timer.pause()
    closeStream(stream)
    stream = undefined
    if (video.value) video.value.srcObject = null
  }

  const closeStream = (oldStream?: MediaStream) =>
    oldStream?.getTracks().forEach((track) => track.stop())

  async function scan() {
    if (isScanning || !video.value?.videoWidth) return
    isScanning = true
    try {
      reader ??= await openQrReader()
      const [code] = await reader.detect(video.value)
      if (!stream || code?.rawValue === lastCode) return
      lastCode = code?.rawValue
      if (lastCode) onFound(lastCode)
    } catch (error) {
      console.warn('[QrCamera] The picture could not be read:', error)
    } finally {
      isScanning = false
    }
  }

  onScopeDispose(stop)
  return { start, stop, isCameraRefused }
}
