import type { MediaLibraryItem } from '../types'

/** Devices of the home that sound together. */
export interface AudioZone {
  id: string
  name: string
  icon?: string | null
  members: AudioZoneMember[]
  playback?: AudioZoneState | null
}

export interface AudioZoneMember {
  id: string
  /** A member is a wall panel or somebody's phone or browser. */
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

/** An item can stand in a queue more than once, and longer than in the library. */
export interface QueueEntry {
  id: string
  mediaItem?: MediaLibraryItem | null
}

export type RepeatMode = 'none' | 'all' | 'one'
