import { useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, watch } from 'vue'
import { onSessionEnd, sameSession } from '@/core/session'
import { JOIN_SECONDS, permitJoin, stopPermitJoin } from '../zigbee'

/**
 * When each network was opened, by integration id. A network stays open while the user visits other
 * pages.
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
  const left = () => JOIN_SECONDS - Math.round((now.value - (openedAt.value ?? 0)) / 1000)

  // The remaining time follows from the clock, not from the number of ticks, because browsers slow
  // down timers in hidden tabs.
  const clock = useIntervalFn(tick, 1000, { immediate: false })
  watch(
    openedAt,
    (at) => {
      now.value = Date.now()
      if (at && left() >= 0) clock.resume()
      else end()
    },
    { immediate: true, flush: 'sync' },
  )

  function tick() {
    const before = joining.remaining
    now.value = Date.now()
    if (Math.ceil(joining.remaining / 10) < Math.ceil(before / 10)) reloadNodes()
    if (left() < 0) end()
  }

  function end() {
    clock.pause()
    openedTimes.delete(integrationId)
  }

  const joining = reactive({
    isOpen: computed(() => openedAt.value !== undefined),
    remaining: computed(() => Math.max(0, left())),
    starting: false,
    stopping: false,

    async open() {
      if (joining.starting) return
      joining.starting = true
      const isSame = sameSession()
      try {
        await permitJoin(integrationId)
        if (isSame()) openedTimes.set(integrationId, Date.now())
      } finally {
        joining.starting = false
      }
    },

    /**
     * Closes the network. If the request fails, the network closes by itself after `JOIN_SECONDS`.
     */
    async close() {
      if (joining.stopping) return
      joining.stopping = true
      try {
        await stopPermitJoin(integrationId)
      } catch (error) {
        console.error('[Zigbee] The network could not be closed:', error)
      }
      joining.stopping = false
      end()
    },
  })

  return joining
}
