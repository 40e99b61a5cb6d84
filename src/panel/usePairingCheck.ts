import { useIntervalFn } from '@vueuse/core'
import { singleFlight } from '@/core/async'
import { recordsIn } from '@/core/hubList'
import { ApiError, apiJson } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { useThisPanelStore } from './useThisPanelStore'

const CHECK_MS = 5_000
/** A hub that is just starting may know nobody yet. */
const SURE_AFTER_MS = 30_000

/** While the hub is silent towards this panel, or has refused it something, asks whether it is known. */
export function usePairingCheck() {
  const panel = useTouchPanelStore()
  const self = useThisPanelStore()
  const isWelcome = () => self.isRegistered && useSocketStore().connected
  let unknownSince: number | undefined

  /** Nothing when the hub doesn't say: one that can't be reached has forgotten nobody. */
  async function isKnown(): Promise<boolean | undefined> {
    if (isWelcome() && !panel.isDoubtful) return true
    try {
      // Of a registered panel only the token is in doubt: what every panel shows settles that.
      const answer = await apiJson(isWelcome() ? '/rooms' : '/touch-panels')
      panel.isDoubtful = false
      // Some hubs count their panels, and what is stored here is text.
      return isWelcome() || recordsIn(answer).some(({ id }) => String(id) === String(panel.panelId))
    } catch (error) {
      return error instanceof ApiError && error.status === 401 ? false : undefined
    }
  }

  const check = singleFlight(async () => {
    const answer = await isKnown()
    unknownSince = answer === false ? (unknownSince ?? Date.now()) : undefined
    if (answer) panel.isForgotten = false
    else if (Date.now() - (unknownSince ?? Infinity) >= SURE_AFTER_MS) panel.isForgotten = true
  })
  useIntervalFn(check, CHECK_MS)
}
