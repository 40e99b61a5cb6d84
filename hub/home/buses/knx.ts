/*
 * Generates three-part group addresses (main/middle/sub) and links the values of devices to them.
 * The main group follows the device type and the middle group the floor, while the sub-number
 * counts up within that pair. Device values come first, then the wall switches of the rooms, then
 * extra circuits; the last two get addresses but no links. All additions go through one inner
 * helper, whose counters start from the list passed in, so another call with the same list
 * continues its numbering.
 */
import type { KnxGroupAddress } from '@/devices/editor/references/datapoints'
import type { KnxDatapoint } from '@/integrations/datapoints/datapoints'
import { mappingsOf } from '../deviceClasses'
import type { SentDevice, SentRoom } from '../home'
import { setLink } from './links'

/** A group address with the last value that was sent to it. */
export type KnxAddress = KnxDatapoint & Pick<KnxGroupAddress, 'groupAddress' | 'knx_address_id'>

/** The first number of a group address such as `2/0/5` (its main group), by device type. */
const mainGroups: Record<string, number> = {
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
const OTHER_GROUP = 6
const WALL_SWITCH_GROUP = 7
const FIRST_EXTRA_GROUP = 8

const formats: Record<string, string> = {
  '1.001': 'Switch',
  '3.007': 'Dimming control',
  '5.001': 'Percentage (0..100 %)',
  '7.600': 'Colour temperature (K)',
  '9.001': 'Temperature (°C)',
  '9.004': 'Brightness (lx)',
  '9.008': 'Air quality (ppm)',
  '13.013': 'Active energy (kWh)',
  '14.056': 'Power (W)',
}
const CYCLE_SECONDS = 300

/**
 * Creates the group addresses of the devices, as a KNX planner would: for each value, one address
 * to read it and, if it can be set, another one to set it. The new addresses are appended to
 * `addresses`.
 */
export function createGroupAddresses(
  devices: SentDevice[],
  rooms: SentRoom[],
  extraCount: number,
  addresses: KnxAddress[] = [],
): KnxAddress[] {
  const addressCounts = new Map<string, number>()
  // Cuts off the sub-number, so `2/0/5` is counted under `2/0`.
  const lineOf = (groupAddress: string) => groupAddress.replace(/\/\d+$/, '')
  const countAddress = (line: string) => addressCounts.set(line, (addressCounts.get(line) ?? 0) + 1)
  for (const { groupAddress } of addresses) countAddress(lineOf(groupAddress))

  function add(main: number, middle: number, addressFields: Omit<KnxAddress, 'groupAddress'>) {
    const line = `${main}/${middle}`
    // The count of a line is also its next sub-number, because numbering starts at 0: after
    // `2/0/0` and `2/0/1` comes `2/0/2`. This needs a list without gaps, since a removed address
    // would make a later number appear twice.
    const groupAddress = `${line}/${addressCounts.get(line) ?? 0}`
    countAddress(line)
    // Stays undefined for a datapoint type without an entry in `formats`, such as `1.011`, and for
    // addresses without `dpt`.
    const dptFormat = formats[String(addressFields.dpt)]
    addresses.push({
      groupAddress,
      ...addressFields,
      dptFormat,
      knx_address_id: `ga-${groupAddress}`,
    })
    return groupAddress
  }

  for (const device of devices) {
    const room = rooms.find(({ id }) => id === device.roomId)
    for (const value of device.values) {
      for (const { referenceType, knxDpt } of mappingsOf(value)) {
        if (referenceType === 'attribute') continue
        const isStatus = referenceType === 'status'
        const groupAddress = add(
          mainGroups[device.deviceType ?? ''] ?? OTHER_GROUP,
          room?.floorNumber ?? 0,
          {
            addressName: `${device.deviceName} ${value.name}${isStatus ? ' Status' : ''}`,
            dpt: String(knxDpt),
            description: room?.roomName,
            is_read_only: isStatus,
            read_on_start: isStatus,
            cyclical_read: isStatus && value.loggingType === 'Analog' ? CYCLE_SECONDS : null,
            currentValue: value.currentValue,
            last_updated: value.lastUpdated,
          },
        )
        // The link keeps only the main number of the datapoint type: `9.001` becomes 9.
        const dpt = parseInt(String(knxDpt))
        setLink(value, referenceType, { propertyType: 'knx', groupAddress, dpt })
      }
    }
  }
  for (const { roomName, floorNumber } of rooms) {
    for (const rocker of ['Left', 'Right']) {
      const addressName = `${roomName} Wall Switch ${rocker}`
      add(WALL_SWITCH_GROUP, floorNumber ?? 0, { addressName, dptType: 'DPST-1-1' })
    }
  }
  for (let index = 0; index < extraCount; index++) {
    // Consecutive indexes form a circuit. With six datapoints, index 13 is the second one of the
    // third circuit, so its name ends in `Circuit 3 On/Off Status`.
    const circuit = Math.floor(index / circuitDatapoints.length)
    const [use, dpt] = circuitDatapoints[index % circuitDatapoints.length]!
    const addressName = `${rooms[circuit % rooms.length]?.roomName} Circuit ${circuit + 1} ${use}`
    // A line takes 250 addresses, which stays below the KNX limit of 256, and eight lines fill a
    // main group. Index 2250 therefore lands in `9/1`. Main groups end at 31, so there is space
    // for 48,000 extra addresses.
    add(FIRST_EXTRA_GROUP + Math.floor(index / 2000), Math.floor(index / 250) % 8, {
      addressName,
      dpt,
    })
  }
  return addresses
}

const circuitDatapoints = [
  ['On/Off', '1.001'],
  ['On/Off Status', '1.011'],
  ['Dimming', '3.007'],
  ['Brightness', '5.001'],
  ['Brightness Status', '5.001'],
  ['Power', '14.056'],
] as const
