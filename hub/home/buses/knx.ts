import type { KnxGroupAddress } from '@/devices/editor/references/datapoints'
import { mappingsOf } from '../deviceClasses'
import type { SentDevice, SentRoom } from '../home'
import { setLink } from './links'

/** The main groups of the wiring, by what the devices do. */
const mains: Record<string, number> = {
  light: 1,
  cover: 2,
  shade_tilt: 2,
  climate: 3,
  thermostat: 3,
  fan: 3,
  switch: 4,
  sensor: 5,
  binary_sensor: 5,
}
const OTHERS = 6
const WALL_SWITCHES = 7
const EXTRA = 8

/** The wiring as its planner handed it over: an address to set each value, and one to read it. */
export function wire(devices: SentDevice[], rooms: SentRoom[], extra: number): KnxGroupAddress[] {
  const addresses: KnxGroupAddress[] = []
  const taken = new Map<string, number>()

  function add(main: number, middle: number, about: Omit<KnxGroupAddress, 'groupAddress'>) {
    const line = `${main}/${middle}`
    const next = taken.get(line) ?? 0
    taken.set(line, next + 1)
    const address = { groupAddress: `${line}/${next}`, ...about }
    addresses.push({ ...address, knx_address_id: `ga-${address.groupAddress}` })
    return address
  }

  for (const device of devices) {
    const floor = rooms.find(({ id }) => id === device.roomId)?.floorNumber ?? 0
    for (const value of device.values) {
      for (const { referenceType, knxDpt } of mappingsOf(value)) {
        if (referenceType === 'attribute') continue
        const { groupAddress } = add(mains[device.deviceType ?? ''] ?? OTHERS, floor, {
          addressName: `${device.deviceName} ${value.name}${referenceType === 'status' ? ' Status' : ''}`,
          dpt: String(knxDpt),
        })
        const dpt = parseInt(String(knxDpt))
        setLink(value, referenceType, { propertyType: 'knx', groupAddress, dpt })
      }
    }
  }
  for (const { roomName, floorNumber } of rooms) {
    for (const rocker of ['Left', 'Right']) {
      const addressName = `${roomName} Wall Switch ${rocker}`
      add(WALL_SWITCHES, floorNumber ?? 0, { addressName, dptType: 'DPST-1-1' })
    }
  }
  for (let index = 0; index < extra; index++) {
    const circuit = Math.floor(index / uses.length)
    const [use, dpt] = uses[index % uses.length]!
    const addressName = `${rooms[circuit % rooms.length]?.roomName} Circuit ${circuit + 1} ${use}`
    add(EXTRA + Math.floor(index / 2000), Math.floor(index / 250) % 8, { addressName, dpt })
  }
  return addresses
}

const uses = [
  ['On/Off', '1.001'],
  ['On/Off Status', '1.011'],
  ['Dimming', '3.007'],
  ['Brightness', '5.001'],
  ['Brightness Status', '5.001'],
  ['Power', '14.056'],
] as const
