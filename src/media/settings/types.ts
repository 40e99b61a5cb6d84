/** The parts of the integration's record that the media settings know; the rest stays as it is. */
export interface MediaIntegration {
  id: string
  integrationType: string
  connected?: boolean
  /** The settings, told only to those who may change them. */
  config?: (SpotifyConfig & Record<string, unknown>) | null
}

export interface SpotifyConfig {
  spotifyClientId?: string
  spotifyClientSecret?: string
  /** Where the music service sends people back to. */
  spotifyRedirectUri?: string
  spotifyEnabled?: boolean
  /** There once the hub may play from an account. */
  spotifyAccessToken?: string
}

/** What a search of the network finds: speakers, servers and screens that aren't players yet. */
export interface DiscoveredMediaDevice {
  /** Devices that cast have an `id` and a `host`, all others a `udn` and a `hostname`. */
  udn?: string
  id?: string
  name: string
  hostname?: string
  host?: string
  port?: number
  type?: string
  manufacturer?: string
  modelName?: string
  model?: string
}

export interface Discovery {
  dlna: DiscoveredMediaDevice[]
  chromecasts: DiscoveredMediaDevice[]
  spotifyAuthenticated: boolean
  plexConnected: boolean
}

export interface SpotifyDevice {
  id: string
  name: string
  type: string
  isActive: boolean
}

export interface PlexLibrary {
  key: string
  title: string
  type: string
}
