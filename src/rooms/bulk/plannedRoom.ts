import { newPlaceCreator } from '../newPlaceCreator'
import type { Language, RoomTemplate } from './roomTemplates'

interface NewRoom {
  roomName: string
  icon: string
  floorNumber?: number
  areaId: string | null
}

/** A room that the dialog will create: from a template, or with a name that the user typed. */
export interface PlannedRoom {
  id: number
  /** The template's key; empty if the user typed the name. */
  key: string
  names: Record<Language, string>
  icon: string
  floorNumber: number | null
  add: (room: NewRoom) => Promise<unknown>
}

let lastRoomId = 0

export const fromTemplate = ({ key, names, icon, floorNumber }: RoomTemplate): PlannedRoom => ({
  id: ++lastRoomId,
  key,
  names,
  icon,
  floorNumber,
  add: newPlaceCreator<NewRoom>('rooms'),
})

export const customRoom = (
  name: string,
  icon: string,
  floorNumber: number | null,
): PlannedRoom => ({
  id: ++lastRoomId,
  key: '',
  names: { en: name, sl: name },
  icon,
  floorNumber,
  add: newPlaceCreator<NewRoom>('rooms'),
})
