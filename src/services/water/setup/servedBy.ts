import type { ZoneDevices } from '../service'

/** One kind of devices that serve a zone, and how the store lets them join and leave. */
export interface ServedBy {
  kind: ZoneDevices
  attach: (zoneId: string, deviceId: string, role: string) => Promise<unknown>
  detach: (id: string, zoneId: string) => Promise<void>
}
