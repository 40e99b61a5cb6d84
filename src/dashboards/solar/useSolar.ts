import { computed, ref, shallowRef } from 'vue'
import { singleFlight } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { sunProgress } from './arc'
import type { SolarSnapshot } from './types'

/** Cards that load at the same time share one request. */
const readSnapshot = singleFlight(() => apiJson<SolarSnapshot | null>('/solar/current'))

/**
 * Loads the positions of sun and moon over the home, and updates them when the hub sends an event.
 */
export function useSolar() {
  const snapshot = shallowRef<SolarSnapshot | null>(null)
  const loading = ref(true)
  const error = ref<string | null>(null)

  function showSnapshot(next: SolarSnapshot | null) {
    snapshot.value = next?.sun && next.moon ? next : null
    error.value = null
  }

  async function fetchSnapshot() {
    loading.value = true
    error.value = null
    try {
      showSnapshot(await readSnapshot())
    } catch (reason) {
      console.error('[useSolar] Failed to fetch snapshot:', reason)
      error.value = (reason as Error).message || 'Failed to load solar data'
    } finally {
      loading.value = false
    }
  }

  void fetchSnapshot()
  onHubEvent<SolarSnapshot>('solar:update', showSnapshot)
  onHubConnect(() => {
    if (error.value) void fetchSnapshot()
  })

  return {
    snapshot,
    loading,
    error,
    isDay: computed(() => snapshot.value?.sun.position?.isDay ?? false),
    sunArcProgress: computed(() => (snapshot.value ? sunProgress(snapshot.value, Date.now()) : 0)),
    moonIlluminationPercent: computed(() =>
      Math.round((snapshot.value?.moon.illumination?.fraction ?? 0) * 100),
    ),
  }
}

/**
 * Formats a time of day. Returns a dash if there is none, for example on a day without moonrise.
 */
export function formatTime(moment?: string | null): string {
  const time = moment ? new Date(moment) : null
  if (!time || Number.isNaN(time.getTime())) return '—'
  return time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
}
