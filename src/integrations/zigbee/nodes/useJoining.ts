import { useIntervalFn } from '@vueuse/core'
import { reactive } from 'vue'
import { JOIN_SECONDS, permitJoin, stopPermitJoin } from '../zigbee'

/** The time in which new nodes may join. The hub says nothing of them, so the list is read anew. */
export function useJoining(integrationId: string, look: () => void) {
  let openedAt = 0
  const joining = reactive({
    isOpen: false,
    starting: false,
    remaining: 0,

    async open() {
      if (joining.starting) return
      joining.starting = true
      try {
        await permitJoin(integrationId)
        openedAt = Date.now()
        Object.assign(joining, { isOpen: true, remaining: JOIN_SECONDS })
        clock.resume()
      } finally {
        joining.starting = false
      }
    },

    /** The hub closes the network by itself, too: a failure here only means later. */
    async close() {
      try {
        await stopPermitJoin(integrationId)
      } catch (error) {
        console.error('[Zigbee] The network could not be closed:', error)
      }
      end()
    },
  })

  // By the time of day: in a tab that nobody looks at, browsers tick more slowly.
  const clock = useIntervalFn(tick, 1000, { immediate: false })

  function tick() {
    const left = JOIN_SECONDS - Math.round((Date.now() - openedAt) / 1000)
    const before = joining.remaining
    joining.remaining = Math.max(0, left)
    if (Math.ceil(joining.remaining / 10) < Math.ceil(before / 10)) look()
    if (left < 0) end()
  }

  function end() {
    clock.pause()
    joining.isOpen = false
  }

  return joining
}
