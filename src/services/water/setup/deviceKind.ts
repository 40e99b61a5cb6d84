import type { ZoneDevices } from '../service'

/** One kind of devices in a zone, with the store's functions to add and remove them. */
export interface DeviceKind {
  kind: ZoneDevices
  attach: (zoneId: string, deviceId: string, role: string) => Promise<unknown>
  detach: (id: string, zoneId: string) => Promise<void>
}
