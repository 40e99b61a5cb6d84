import { watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, fillDefaults } from '@/core/parseRecords'
import { createSharedLoader } from '@/core/createSharedLoader'
import { apiJson } from '@/core/transport'
import type { IntegrationRecord } from '../frame/integrations'

export interface MatterBridgeStatus {
  running: boolean
  /** True if at least one controller has paired with the bridge. */
  commissioned: boolean
  fabricCount: number
  deviceCount: number
  /** `qrCode` is the text in the QR code. Users can type `pairingCode` instead of scanning it. */
  qrCode: string
  pairingCode: string
}

const emptyStatus: MatterBridgeStatus = {
  running: false,
  commissioned: false,
  fabricCount: 0,
  deviceCount: 0,
  qrCode: '',
  pairingCode: '',
}

/** Loads the state of a bridge. The page's header and the tab below it share one request. */
export const useBridgeStatus = createSharedLoader(async (integrationId) => {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-bridge/status`)
  return fillDefaults(
    (isRecord(answer) ? answer : {}) as unknown as MatterBridgeStatus,
    emptyStatus,
  )
})

/** Like `useBridgeStatus`, but also reloads the state when the integration's record changes. */
export function useCurrentBridgeStatus(integration: () => IntegrationRecord) {
  const status = useBridgeStatus(() => integration().id)
  watch([integration, () => integration().connected], () => status.reload())
  return status
}
