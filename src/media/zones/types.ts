import type { MediaLibraryItem } from '../types'

/** Devices of the home that play the same music together. */
export interface AudioZone {
  id: string
  name: string
  icon?: string | null
  members: AudioZoneMember[]
  playback?: AudioZoneState | null
}

export interface AudioZoneMember {
  id: string
  /** Set for a wall panel. `appDeviceId` is set for a phone or browser. */
  panelId?: string | null
  appDeviceId?: string | null
  memberName?: string | null
  /** 0 to 100. */
  volume: number
  muted: boolean
}

export interface AudioZoneState {
  zoneId: string
  state: 'PLAYING' | 'PAUSED' | 'IDLE'
  positionMs: number
  /** 0 to 100. */
  volume?: number
  currentItem?: MediaLibraryItem | null
  queue?: ZoneQueue | null
  members?: AudioZoneMember[]
}

export interface ZoneQueue {
  items: QueueEntry[]
  currentIndex: number
  shuffleEnabled: boolean
  repeatMode: RepeatMode
}

/**
 * An entry has its own id, because the same item can be in a queue more than once. If the item is
 * deleted from the library, the entry stays in the queue.
 */
export interface QueueEntry {
  id: string
  mediaItem?: MediaLibraryItem | null
}

export type RepeatMode = 'none' | 'all' | 'one'
