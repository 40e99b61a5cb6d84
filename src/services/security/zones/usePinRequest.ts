import { computed, onScopeDispose, reactive, ref } from 'vue'
import { onSessionEnd } from '@/core/session'
import { useRequestToasts } from '@/ui/useRequestToasts'
import type { ArmMode } from '../types'
import { useSecurityStore } from '../useSecurityStore'

interface PinRequest {
  zoneId: string
  zoneName: string
  action: 'arm' | 'disarm'
  armMode?: ArmMode
  busy: boolean
  failure: string
}

/**
 * The dialog stays open for at least this long after the last digit. The PIN is sent with that
 * digit, but many users then also press Enter or the button below the keys. If the dialog had
 * already closed, they would press something on the page behind it.
 */
const MIN_OPEN_MS = 1000

/**
 * The state of the PIN dialog. Each request has its own state, so a late response can't change the
 * dialog of another zone.
 */
export function usePinRequest() {
  const store = useSecurityStore()
  const beginRequest = useRequestToasts()
  const pinRequest = ref<PinRequest | null>(null)

  function openDialog(zoneId: string, action: PinRequest['action'], armMode?: ArmMode) {
    const zone = store.zones.find(({ id }) => id === zoneId)
    if (!zone) return
    const { zoneName } = zone
    pinRequest.value = reactive({ zoneId, zoneName, action, armMode, busy: false, failure: '' })
  }

  async function confirm(pin: string) {
    const request = pinRequest.value
    if (!request || request.busy) return
    const { zoneId, zoneName, armMode } = request
    request.busy = true
    request.failure = ''
    const toasts = beginRequest()
    const pause = new Promise((resolve) => setTimeout(resolve, MIN_OPEN_MS))
    try {
      await (armMode ? store.armZone(zoneId, armMode, pin) : store.disarmZone(zoneId, pin))
      await pause
      if (pinRequest.value === request) pinRequest.value = null
    } catch (error) {
      request.failure = (error as Error).message
      if (pinRequest.value !== request) toasts.showError(`${zoneName}: ${request.failure}`)
    } finally {
      request.busy = false
    }
  }

  const close = () => (pinRequest.value = null)
  onSessionEnd(close)
  onScopeDispose(close)

  return { currentRequest: computed(() => pinRequest.value), openDialog, confirm, close }
}
