import { copyOf } from '@/core/mergeOwnChanges'
import type { Device } from '../model/types'
import type { Settings } from './deviceClasses'

/**
 * The fields of a device in the editor's form. The request that creates a device contains them too.
 */
export interface DeviceForm {
  deviceName: string
  shortName: string | null
  speechFullName: string | null
  speechShortName: string | null
  integrationId: string
  roomId: string | null
  /** The id of the device's class. */
  deviceType: string
  icon: string | null
  enabled: boolean
  config: Record<string, unknown>
  settings: Settings
  logicScript: string
}

export const deviceFormOf = (device?: Device | null, integrationId?: string): DeviceForm => ({
  deviceName: device?.deviceName ?? '',
  shortName: device?.shortName ?? null,
  speechFullName: device?.speechFullName ?? null,
  speechShortName: device?.speechShortName ?? null,
  integrationId: integrationId || device?.integrationId || '',
  roomId: device?.roomId || null,
  deviceType: device?.deviceType ?? '',
  icon: device ? (device.icon ?? null) : 'devices',
  enabled: device?.enabled ?? true,
  config: copyOf(device?.config ?? {}),
  settings: copyOf(device?.settings ?? {}),
  logicScript: device?.logicScript ?? '',
})

/**
 * A physical device can have several endpoints, such as the sockets of a power strip. Each of them
 * is a device of its own in the app.
 */
export interface DeviceEndpoint {
  endpointType?: string
  endpointLabel?: string
  available?: boolean
  protocolEndpointId?: string
}
