export interface TrackedDevice {
  id: string
  deviceName?: string | null
  latitude?: number | null
  longitude?: number | null
  /** In metres. */
  locationAccuracy?: number | null
  lastLocationUpdate?: string | null
}

/** Where somebody was last seen. Without a position latitude and longitude are no numbers. */
export interface UserLocation {
  userId: string
  username: string
  fullName: string
  latitude: number
  longitude: number
  accuracy?: number | null
  lastUpdate?: string | null
  devices: TrackedDevice[]
}

/** A circle on the map; the hub notices who enters and leaves it. */
export interface PresenceZone {
  id: string
  name: string
  latitude: number
  longitude: number
  radiusMeters: number
  /** Seen by everybody, not only by whoever made it. */
  isGlobal: boolean
}

export type NewZone = Omit<PresenceZone, 'id'>
export type ZoneChange = Pick<PresenceZone, 'name' | 'radiusMeters'>

export interface PresenceEvent {
  id: string
  /** `arrived`, or another value for leaving. */
  eventType: string
  zone?: { name?: string | null } | null
  timestamp: string
}

export interface LocationUpdate {
  userId: string
  deviceId: string
  latitude: number
  longitude: number
  accuracy: number
  timestamp: string
}
