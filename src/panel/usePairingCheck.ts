import { useIntervalFn } from '@vueuse/core'
import { singleFlight } from '@/core/async'
import { requireRecords } from '@/core/parseRecords'
import { ApiError, apiJson } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { useThisPanelStore } from './useThisPanelStore'

const CHECK_MS = 5_000
/**
 * The pairing only counts as ended after the hub has refused the panel for this long, because a hub
 * that is just starting may not know its panels yet.
 */
const CONFIRM_AFTER_MS = 30_000

/**
 * Checks every few seconds whether the hub still accepts this panel, and sets `isPairingEnded`.
 * While the panel is registered and no request was refused, the check needs no request.
 */
export function usePairingCheck() {
  const panel = useTouchPanelStore()
  const thisPanel = useThisPanelStore()
  const isOnline = () => thisPanel.isRegistered && useSocketStore().connected
  let refusedSince: number | undefined

  /**
   * Returns undefined if the hub is out of reach, because that doesn't mean that the pairing has
   * ended.
   */
  async function isAcceptedByHub(): Promise<boolean | undefined> {
    if (isOnline() && !panel.isPairingDoubtful) return true
    try {
      // If the panel is registered, the hub knows it, and only the token has to be checked. For
      // that, any request that a panel may send is enough, such as the one for the rooms. Otherwise
      // the panel has to be in the hub's list of panels.
      const answer = await apiJson(isOnline() ? '/rooms' : '/touch-panels')
      panel.isPairingDoubtful = false
      // The ids of some hubs are numbers, but `panelId` is stored as a string.
      return (
        isOnline() || requireRecords(answer).some(({ id }) => String(id) === String(panel.panelId))
      )
    } catch (error) {
      return error instanceof ApiError && error.status === 401 ? false : undefined
    }
  }

  const check = singleFlight(async () => {
    const isAccepted = await isAcceptedByHub()
    refusedSince = isAccepted === false ? (refusedSince ?? Date.now()) : undefined
    if (isAccepted) panel.isPairingEnded = false
    else if (Date.now() - (refusedSince ?? Infinity) >= CONFIRM_AFTER_MS)
      panel.isPairingEnded = true
  })
  useIntervalFn(check, CHECK_MS)
}
