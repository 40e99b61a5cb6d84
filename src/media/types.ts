export interface MediaPlayer {
  id: string
  /** The device whose widget controls this player, if there is one. */
  deviceId?: string | null
  integrationId: string
  playerName: string
  playerType: 'dlna_renderer' | 'dlna_server' | 'chromecast' | 'spotify' | 'plex'
  connected: boolean
  hostname?: string
  port?: number
  manufacturer?: string
  modelName?: string
}

export interface PlaybackState {
  isPlaying: boolean
  muted: boolean
  /** 0 to 100. */
  volume: number
  title?: string | null
  artist?: string | null
  album?: string | null
  thumbnailUrl?: string | null
  /** Seconds. */
  position?: number | null
  duration?: number | null
}

export type PlayerButton = 'play' | 'pause' | 'stop' | 'next' | 'previous' | 'mute' | 'unmute'

export type PlayerCommand =
  | { command: PlayerButton }
  | { command: 'set_volume'; value: number }
  | { command: 'cast'; uri: string; contentType?: string; title: string }

export interface MediaLibraryItem {
  id: string
  title: string
  artist?: string | null
  album?: string | null
  mediaType: 'audio' | 'video'
  /** Seconds. */
  duration?: number | null
  /**
   * Set if the item has a picture. Load the picture from `libraryThumbnailUrl`, not from this path.
   */
  thumbnailPath?: string | null
  mimeType?: string
}

export interface LibraryFilter {
  mediaType?: MediaLibraryItem['mediaType'] | ''
  search?: string
  offset?: number
  limit?: number
}
