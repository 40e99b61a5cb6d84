export interface TrackedDevice {
  id: string
  deviceName?: string | null
  latitude?: number | null
  longitude?: number | null
  /** In metres. */
  locationAccuracy?: number | null
  lastLocationUpdate?: string | null
}

/** Where a person was last seen. If that isn't known, latitude and longitude are NaN. */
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

/** A circle on the map. The hub notices when a person enters or leaves it. */
export interface PresenceZone {
  id: string
  name: string
  latitude: number
  longitude: number
  radiusMeters: number
  /** Visible to all users, not only to the one who created it. */
  isGlobal: boolean
}

export type NewZone = Omit<PresenceZone, 'id'>
export type ZoneChange = Pick<PresenceZone, 'name' | 'radiusMeters'>

export interface PresenceEvent {
  id: string
  /** `arrived`; any other value means that the person left. */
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
