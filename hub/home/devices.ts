import { air, cover, light, socket } from './classes'
import { daylight, settle } from './curves'
import { garden } from './garden'
import { groundFloor } from './groundFloor'
import type { SentDevice, SentRoom } from './home'
import { upstairs } from './upstairs'

/** What the time of day means for the state of the devices. */
export interface Moment {
  hour: number
  dark: boolean
  /** Somebody is awake. This household sleeps only from 2 to 6 o'clock. */
  up: boolean
  /** Somebody is awake and it is dark, so lights are on. */
  evening: boolean
}

/** By daylight, with nobody asleep. */
export const NOON: Moment = { hour: 12, dark: false, up: true, evening: false }

export function momentOf(now: Date): Moment {
  const hour = now.getHours()
  const dark = daylight(now.getTime()) < 0.05
  const up = hour >= 6 || hour < 2
  return { hour, dark, up, evening: dark && up }
}

/**
 * Creates all devices of the home in the state that suits `moment`. Measured values are always
 * those of the present time.
 */
export const createDevices = (moment: Moment): SentDevice[] =>
  [...groundFloor(moment), ...upstairs(moment), ...garden(moment)].map((device) =>
    settle(device, Date.now()),
  )

/** Creates additional simple devices in all rooms, for performance measurements. */
export function createExtraDevices(count: number, rooms: SentRoom[]): SentDevice[] {
  const kinds = [
    (id: string, n: number) => light(id, `Lamp ${n}`, false, { brightness: 40 }),
    (id: string, n: number) => socket(id, `Socket ${n}`, 'power', false),
    (id: string, n: number) => air(id, `Thermometer ${n}`),
    (id: string, n: number) => cover(id, `Shutter ${n}`, 0),
  ]
  return Array.from({ length: count }, (_, index) => ({
    ...kinds[index % kinds.length]!(`extra-${index + 1}`, index + 1),
    roomId: rooms[index % rooms.length]?.id,
    integrationId: 'knx',
    sortOrder: 100 + index,
  }))
}
