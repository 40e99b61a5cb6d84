/*
 * Streams the microphone to the hub, which detects the wake word and reports the phases of the
 * request as events. The stored setting `wakeWordEnabled` says what the user wants, and
 * `wakeWordActive` whether the stream runs. The two can differ, for example while the socket is
 * disconnected. The remaining flags describe the current request and are reset together by
 * `endRequest`.
 */
import { ref, watch } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'
import { useSocketStore } from '@/core/useSocketStore'
import { wakeWordStreamer } from './voice/WakeWordStreamer'

const STORAGE_KEY = 'wakeWordEnabled'
const DETECTED_MS = 2000
/**
 * An overlay covers the page during a spoken request. If the hub doesn't report that the request
 * has ended, the overlay is closed after this time.
 */
const REQUEST_TIMEOUT_MS = 45_000

/**
 * Lets the hub listen for the wake word through this device's microphone, and holds the state of
 * the spoken request that follows.
 */
export function createWakeWordListener() {
  // Anything but the stored text "true", including no entry, means off.
  const wakeWordEnabled = ref(readStored(STORAGE_KEY) === 'true')
  const wakeWordActive = ref(false)
  const wakeWordDetected = ref(false)
  const wakeWordListening = ref(false)
  const wakeWordProcessing = ref(false)
  const wakeWordAudioLevel = ref(0)
  const socket = useSocketStore()
  let detectedTimeout: ReturnType<typeof setTimeout> | undefined
  let requestTimeout: ReturnType<typeof setTimeout> | undefined

  function enable(enabled: boolean) {
    wakeWordEnabled.value = enabled
    writeStored(STORAGE_KEY, String(enabled))
  }
  async function enableWakeWord() {
    // Stored before the start, so that if the socket is disconnected now, the watcher below starts
    // the stream once it connects.
    enable(true)
    await startStream()
  }
  async function disableWakeWord() {
    enable(false)
    await stopStream()
  }

  async function startStream() {
    if (wakeWordActive.value) return
    if (!socket.connected) {
      console.warn('[AgentStore] Cannot start wake word — socket not connected')
      return
    }
    // The streamer is shared and outlives a stop. Without this, each new start would add a second
    // set of handlers.
    wakeWordStreamer.removeAllListeners()
    wakeWordStreamer.on('level-change', (level) => {
      wakeWordAudioLevel.value = level
    })
    // An error keeps the setting, so a later reconnect can try again. A denied permission switches
    // the setting off as well.
    wakeWordStreamer.on('error', (text) => {
      console.error('[AgentStore] Wake word mic error:', text)
      wakeWordActive.value = false
    })
    wakeWordStreamer.on('permission-denied', () => {
      console.warn('[AgentStore] Wake word mic permission denied')
      enable(false)
      wakeWordActive.value = false
    })
    await wakeWordStreamer.start()
    // `start` can return without a running stream, so the streamer's own state decides.
    wakeWordActive.value = wakeWordStreamer.active
  }

  async function stopStream() {
    wakeWordActive.value = false
    // Closes the overlay at once, because after the stop no report may come to do it.
    endRequest()
    await wakeWordStreamer.stop()
  }

  function endRequest() {
    clearTimeout(detectedTimeout)
    clearTimeout(requestTimeout)
    wakeWordDetected.value = false
    wakeWordListening.value = false
    wakeWordProcessing.value = false
  }

  function setPhase(phase: 'listening' | 'processing' | 'idle') {
    wakeWordListening.value = phase === 'listening'
    wakeWordProcessing.value = phase === 'processing'
    // Each phase gets its own 45 seconds: if listening begins at 0 s and processing at 10 s, the
    // request is ended at 55 s. Idle only clears the timer.
    clearTimeout(requestTimeout)
    if (phase !== 'idle') requestTimeout = setTimeout(endRequest, REQUEST_TIMEOUT_MS)
  }

  onHubEvent('agent:wakeword:detected', () => {
    wakeWordDetected.value = true
    setPhase('listening')
    // A second detection within the 2 seconds shows the sign for the full time again.
    clearTimeout(detectedTimeout)
    detectedTimeout = setTimeout(() => {
      wakeWordDetected.value = false
    }, DETECTED_MS)
  })
  onHubEvent('agent:wakeword:processing', () => setPhase('processing'))
  onHubEvent('agent:wakeword:done', () => setPhase('idle'))
  onHubEvent<{ error?: string } | undefined>('agent:wakeword:error', (payload) => {
    console.warn('[AgentStore] Wake word error:', payload?.error)
    setPhase('idle')
  })

  // Must come before the next watcher, which can call `startStream` immediately: the streamer
  // needs the socket by then. For the same reason it runs synchronously when the socket changes.
  watch(
    () => socket.socket,
    (connection) => wakeWordStreamer.setSocket(connection),
    { immediate: true, flush: 'sync' },
  )
  watch(
    () => socket.connected,
    (connected) => {
      // Without a connection the hub can't report the end of a request, so it is ended here.
      if (!connected) endRequest()
      else if (wakeWordEnabled.value) void startStream()
    },
    { immediate: true },
  )

  // Stop listening when the user signs out, but keep the setting for the next sign-in.
  onSessionEnd(() => void stopStream())

  return {
    wakeWordEnabled,
    wakeWordActive,
    wakeWordDetected,
    wakeWordListening,
    wakeWordProcessing,
    wakeWordAudioLevel,
    enableWakeWord,
    disableWakeWord,
  }
}
