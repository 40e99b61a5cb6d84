import { useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, watch } from 'vue'
import { onSessionEnd, sameSession } from '@/core/session'
import { JOIN_SECONDS, permitJoin, stopPermitJoin } from '../zigbee'

/**
 * When each network was opened, by integration id. The times are kept outside the component,
 * because a network stays open while the user visits other pages.
 */
const openedTimes = reactive(new Map<string, number>())
onSessionEnd(() => openedTimes.clear())

/**
 * Opens a network for new nodes and counts down until it closes. The hub sends no events about new
 * nodes, so `reloadNodes` is called every ten seconds to reload the list.
 */
export function usePermitJoin(integrationId: string, reloadNodes: () => void) {
  const now = ref(Date.now())
  const openedAt = computed(() => openedTimes.get(integrationId))
  const secondsLeft = () => JOIN_SECONDS - Math.round((now.value - (openedAt.value ?? 0)) / 1000)

  // The remaining time is calculated from the clock instead of counting ticks, because browsers
  // slow down timers in hidden tabs.
  const ticker = useIntervalFn(tick, 1000, { immediate: false })
  watch(
    openedAt,
    (at) => {
      now.value = Date.now()
      if (at && secondsLeft() >= 0) ticker.resume()
      else end()
    },
    { immediate: true, flush: 'sync' },
  )

  function tick() {
    const previousRemaining = pairing.remaining
    now.value = Date.now()
    if (Math.ceil(pairing.remaining / 10) < Math.ceil(previousRemaining / 10)) reloadNodes()
    if (secondsLeft() < 0) end()
  }

  function end() {
    ticker.pause()
    openedTimes.delete(integrationId)
  }

  const pairing = reactive({
    isOpen: computed(() => openedAt.value !== undefined),
    remaining: computed(() => Math.max(0, secondsLeft())),
    starting: false,
    stopping: false,

    async open() {
      if (pairing.starting) return
      pairing.starting = true
      const isSame = sameSession()
      try {
        await permitJoin(integrationId)
        if (isSame()) openedTimes.set(integrationId, Date.now())
      } finally {
        pairing.starting = false
      }
    },

    /**
     * Closes the network. If the request fails, the error is only logged, because the network
     * closes by itself after `JOIN_SECONDS`.
     */
    async close() {
      if (pairing.stopping) return
      pairing.stopping = true
      try {
        await stopPermitJoin(integrationId)
      } catch (error) {
        console.error('[Zigbee] The network could not be closed:', error)
      }
      pairing.stopping = false
      end()
    },
  })

  return pairing
}
