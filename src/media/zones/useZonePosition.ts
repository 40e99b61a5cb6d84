import { useNow } from '@vueuse/core'
import { computed } from 'vue'
import { useAudioZonesStore } from './useAudioZonesStore'

/**
 * Returns a zone's position in its song, in seconds. The hub reports the position only now and
 * then, so while the song plays, the time that has passed after the last report is added.
 */
export function useZonePosition(zoneId: () => string) {
  const store = useAudioZonesStore()
  const now = useNow({ interval: 1000 })
  return computed(() => {
    const state = store.playbackStates.get(zoneId())
    if (!state) return 0
    const reportedAt = store.positionReportedAt.get(zoneId()) ?? 0
    const elapsedMs = state.state === 'PLAYING' ? Math.max(0, now.value.getTime() - reportedAt) : 0
    return ((state.positionMs || 0) + elapsedMs) / 1000
  })
}
