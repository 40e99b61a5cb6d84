import type { Language, RoomTemplate } from './roomTemplates'

/** A room that is to be made: one of the usual ones, or one with a name of its own. */
export interface PlannedRoom {
  id: number
  /** The template's; empty for a room of people's own. */
  key: string
  names: Record<Language, string>
  icon: string
  floorNumber: number | null
}

let planned = 0

export const fromTemplate = ({ key, names, icon, floorNumber }: RoomTemplate): PlannedRoom => ({
  id: ++planned,
  key,
  names,
  icon,
  floorNumber,
})

export const ownRoom = (name: string, icon: string, floorNumber: number | null): PlannedRoom => ({
  id: ++planned,
  key: '',
  names: { en: name, sl: name },
  icon,
  floorNumber,
})
