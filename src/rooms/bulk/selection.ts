import { placeAddition } from '../placeAddition'
import type { Language, RoomTemplate } from './roomTemplates'

interface NewRoom {
  roomName: string
  icon: string
  floorNumber?: number
  areaId: string | null
}

/** A room that is to be made: one of the usual ones, or one with a name of its own. */
export interface PlannedRoom {
  id: number
  /** The template's; empty for a room of people's own. */
  key: string
  names: Record<Language, string>
  icon: string
  floorNumber: number | null
  add: (room: NewRoom) => Promise<unknown>
}

let planned = 0

export const fromTemplate = ({ key, names, icon, floorNumber }: RoomTemplate): PlannedRoom => ({
  id: ++planned,
  key,
  names,
  icon,
  floorNumber,
  add: placeAddition<NewRoom>('rooms'),
})

export const ownRoom = (name: string, icon: string, floorNumber: number | null): PlannedRoom => ({
  id: ++planned,
  key: '',
  names: { en: name, sl: name },
  icon,
  floorNumber,
  add: placeAddition<NewRoom>('rooms'),
})
