import { watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, withDefaults } from '@/core/hubList'
import { sharedRead } from '@/core/sharedRead'
import { apiJson } from '@/core/transport'
import type { IntegrationRecord } from '../frame/integrations'

export interface MatterBridgeStatus {
  running: boolean
  /** At least one controller has paired with it. */
  commissioned: boolean
  fabricCount: number
  deviceCount: number
  /** What a controller reads from the QR code, and what people type in its place. */
  qrCode: string
  pairingCode: string
}

const unknown: MatterBridgeStatus = {
  running: false,
  commissioned: false,
  fabricCount: 0,
  deviceCount: 0,
  qrCode: '',
  pairingCode: '',
}

/** How a bridge stands: read once for the page's header and the tab below it. */
export const useBridgeStatus = sharedRead(async (integrationId) => {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-bridge/status`)
  return withDefaults((isRecord(answer) ? answer : {}) as unknown as MatterBridgeStatus, unknown)
})

/** The same for a page's header, which changes with the record. */
export function useStatusOf(integration: () => IntegrationRecord) {
  const status = useBridgeStatus(() => integration().id)
  watch([integration, () => integration().connected], () => status.reload())
  return status
}
