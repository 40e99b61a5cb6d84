import { copyOf } from '@/core/ownChanges'
import type { Device } from '../model/types'
import type { Settings } from './deviceClasses'

/** What people fill in of a device. */
export interface DeviceForm {
  deviceName: string
  shortName: string | null
  speechFullName: string | null
  speechShortName: string | null
  integrationId: string
  /** Null for a device that stands in no room. */
  roomId: string | null
  /** The id of its class. */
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

/** The part of an integration's apparatus that a device stands for. */
export interface DeviceEndpoint {
  endpointType?: string
  endpointLabel?: string
  available?: boolean
  protocolEndpointId?: string
}
