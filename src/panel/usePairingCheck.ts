import { useIntervalFn } from '@vueuse/core'
import { singleFlight } from '@/core/async'
import { recordsIn } from '@/core/hubList'
import { ApiError, apiJson } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { useThisPanelStore } from './useThisPanelStore'

const CHECK_MS = 5_000

/** While the hub is silent towards this panel, or has refused it something, asks whether it is known. */
export function usePairingCheck() {
  const panel = useTouchPanelStore()
  const self = useThisPanelStore()
  const isWelcome = () => self.isRegistered && useSocketStore().connected

  const check = singleFlight(async () => {
    if (isWelcome() && !panel.isDoubtful) {
      panel.isForgotten = false
      return
    }
    try {
      const known = recordsIn(await apiJson('/touch-panels'))
      panel.isDoubtful = false
      panel.isForgotten = !isWelcome() && !known.some(({ id }) => id === panel.panelId)
    } catch (error) {
      // A hub that can't be reached has forgotten nobody.
      if (error instanceof ApiError && error.status === 401) panel.isForgotten = true
    }
  })
  useIntervalFn(check, CHECK_MS)
}
