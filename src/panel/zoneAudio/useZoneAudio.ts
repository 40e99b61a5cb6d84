import { computed, onScopeDispose, ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { useAudioZonesStore } from '@/media/zones/useAudioZonesStore'
import { useToast } from '@/shell/useToast'
import { useOwnZoneId } from './useOwnZoneId'
import { setZoneVolume, startZoneStream, stopZoneStream } from './zoneStream'

/** Plays the music of the zone that this device belongs to. */
export function useZoneAudio() {
  const store = useAudioZonesStore()
  const socket = useSocketStore()
  const toast = useToast()

  const activeZoneId = ref<string | null>(null)
  const playback = computed(() => store.playbackStates.get(activeZoneId.value ?? '') ?? null)
  let isLocallyPlaying = false

  function leaveZone() {
    if (!activeZoneId.value) return
    socket.emit('audio:zone:leave', { zoneId: activeZoneId.value })
    activeZoneId.value = null
  }

  function joinZone(zoneId: string) {
    leaveZone()
    activeZoneId.value = zoneId
    socket.emit('audio:zone:join', { zoneId })
  }

  function start() {
    try {
      startZoneStream()
      isLocallyPlaying = true
    } catch (error) {
      console.error('[useZoneAudio] WebRTC connect failed:', error)
      toast.error("This device can't play the zone's sound")
    }
  }

  function stop() {
    isLocallyPlaying = false
    stopZoneStream()
  }

  // Without `sync`, the stream would start a moment after the event that the zone is playing. The
  // first chunks can arrive together with that event, and would be lost.
  watch(
    playback,
    (state) => {
      if (state?.state !== 'PLAYING') return stop()
      setZoneVolume(state.volume)
      if (!isLocallyPlaying) start()
    },
    { flush: 'sync' },
  )

  watch(useOwnZoneId(), (zoneId) => (zoneId ? joinZone(zoneId) : leaveZone()), { immediate: true })

  onHubConnect(() => {
    if (!activeZoneId.value) return
    if (isLocallyPlaying) start()
    socket.emit('audio:zone:join', { zoneId: activeZoneId.value })
  })
  onScopeDispose(stop)

  return { activeZoneId, playback }
}
