import { airSensor, cover, light, switchDevice } from './deviceBuilders'
import { daylight, setMeasuredValues } from './curves'
import { garden } from './garden'
import { groundFloor } from './groundFloor'
import type { SentDevice, SentRoom } from './home'
import { upstairs } from './upstairs'

/** The time of day decides in which state the devices are when the hub starts. */
export interface TimeOfDay {
  hour: number
  dark: boolean
  /** Somebody is awake. This household sleeps only from 2 to 6 o'clock. */
  awake: boolean
  /** Somebody is awake and it is dark, so lights are on. */
  evening: boolean
}

/** The home of tests always begins in this state, whatever the time is. */
export const NOON: TimeOfDay = { hour: 12, dark: false, awake: true, evening: false }

export function timeOfDayAt(now: Date): TimeOfDay {
  const hour = now.getHours()
  const dark = daylight(now.getTime()) < 0.05
  const awake = hour >= 6 || hour < 2
  return { hour, dark, awake, evening: dark && awake }
}

/**
 * Creates all devices of the home in the state that suits `timeOfDay`. Measured values are always
 * those of the present time.
 */
export const createDevices = (timeOfDay: TimeOfDay): SentDevice[] =>
  [...groundFloor(timeOfDay), ...upstairs(timeOfDay), ...garden(timeOfDay)].map((device) =>
    setMeasuredValues(device, Date.now()),
  )

/** Creates additional simple devices in all rooms, for performance measurements. */
export function createExtraDevices(count: number, rooms: SentRoom[]): SentDevice[] {
  const kinds = [
    (id: string, n: number) => light(id, `Lamp ${n}`, false, { brightness: 40 }),
    (id: string, n: number) => switchDevice(id, `Socket ${n}`, 'power', false),
    (id: string, n: number) => airSensor(id, `Thermometer ${n}`),
    (id: string, n: number) => cover(id, `Shutter ${n}`, 0),
  ]
  return Array.from({ length: count }, (_, index) => ({
    ...kinds[index % kinds.length]!(`extra-${index + 1}`, index + 1),
    roomId: rooms[index % rooms.length]?.id,
    integrationId: 'knx',
    sortOrder: 100 + index,
  }))
}
