/**
 * The fields that the media settings use of the integration's `config`. The hub stores `config` as
 * a whole, so a save has to send back its other fields too.
 */
export interface MediaIntegration {
  id: string
  integrationType: string
  connected?: boolean
  /** Missing if it is empty, or if the user may not change the settings. */
  config?: (SpotifyConfig & Record<string, unknown>) | null
}

export interface SpotifyConfig {
  spotifyClientId?: string
  spotifyClientSecret?: string
  /** The address to which the music service redirects the user after signing in. */
  spotifyRedirectUri?: string
  spotifyEnabled?: boolean
  /** Set once an account is linked. */
  spotifyAccessToken?: string
}

/** A speaker, server or screen that was found in the network and isn't a player yet. */
export interface DiscoveredMediaDevice {
  /** Chromecast devices have an `id` and a `host`, all others a `udn` and a `hostname`. */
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
