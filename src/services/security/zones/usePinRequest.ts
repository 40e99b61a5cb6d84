import { computed, onScopeDispose, reactive, ref } from 'vue'
import { onSessionEnd } from '@/core/session'
import { useAsker } from '@/ui/useAsker'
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
 * The state of the PIN dialog. Each request has its own state, so a late response can't change the
 * dialog of another zone.
 */
export function usePinRequest() {
  const store = useSecurityStore()
  const begin = useAsker()
  const asked = ref<PinRequest | null>(null)

  function ask(zoneId: string, action: PinRequest['action'], armMode?: ArmMode) {
    const zone = store.zones.find(({ id }) => id === zoneId)
    if (!zone) return
    const { zoneName } = zone
    asked.value = reactive({ zoneId, zoneName, action, armMode, busy: false, failure: '' })
  }

  async function confirm(pin: string) {
    const request = asked.value
    if (!request || request.busy) return
    const { zoneId, zoneName, armMode } = request
    request.busy = true
    request.failure = ''
    const asker = begin()
    try {
      await (armMode ? store.armZone(zoneId, armMode, pin) : store.disarmZone(zoneId, pin))
      if (asked.value === request) asked.value = null
    } catch (error) {
      request.failure = (error as Error).message
      if (asked.value !== request) asker.refused(`${zoneName}: ${request.failure}`)
    } finally {
      request.busy = false
    }
  }

  const close = () => (asked.value = null)
  onSessionEnd(close)
  onScopeDispose(close)

  return { asked: computed(() => asked.value), ask, confirm, close }
}
