/*
 * Builds the nodes of a simulated Z-Wave network from the home's datapoints and keeps both in step
 * as nodes join or leave. `membersOf` creates the list of members, which the caller keeps and
 * passes to `addNextNode` and `removeNode`. These two change that list in place, along with the
 * endpoints and values stored in the home. A new node starts without an interview stage, and the
 * caller has to run its interview.
 */
import type { ZWaveNode } from '@/integrations/zwave/zwave'
import { createZwaveDatapoints } from '../../home/buses/wireless'
import { airSensor, detector, switchDevice } from '../../home/deviceBuilders'
import type { Home, SentDevice } from '../../home/home'
import { device, flag, reading } from '../../home/valueBuilders'

/** A node of the network, and the device that can be created from it. */
export interface Member {
  node: ZWaveNode
  device?: SentDevice
}

const products: Record<string, Partial<ZWaveNode>> = {
  lock: {
    productLabel: 'Keypad Door Lock',
    manufacturerName: 'Oakgate',
    basicDeviceClass: 'Routing End Node',
    isListening: false,
    highestSecurityClass: 'S2 Access Control',
  },
  binary_sensor: {
    productLabel: 'Contact and Motion Sensor',
    manufacturerName: 'Fernhall',
    basicDeviceClass: 'End Node',
    isListening: false,
    status: 'sleep',
    highestSecurityClass: 'S2 Unauthenticated',
  },
  alarm: { productLabel: 'Alarm Panel', highestSecurityClass: 'S2 Authenticated' },
  cover: { productDescription: 'Shutter Motor Control', highestSecurityClass: undefined },
}

/**
 * Starts from a mains-powered plug and lets the entry in `products` override it, so the spread has
 * to come last. For `nodeOf(4, 'lock')` this gives a keypad lock with firmware 1.4. A missing or
 * unlisted type finds no entry and stays a plug.
 */
const nodeOf = (id: number, deviceType: string | null | undefined): ZWaveNode => ({
  id,
  status: 'alive',
  productLabel: 'Switched Plug with Meter',
  manufacturerName: 'Lindgrove',
  firmwareVersion: `1.${id}`,
  isListening: true,
  interviewStage: 'Complete',
  basicDeviceClass: 'Routing End Node',
  ...products[deviceType ?? ''],
})

/** Returns the nodes of the home's network, including one that no longer responds. */
export function membersOf(home: Home, integrationId: string): Member[] {
  const endpoints = home.buses.datapoints.get(integrationId)?.zwave?.endpoints ?? []
  const members = endpoints.map(({ id, nodeId }): Member => {
    const nodeDevice = home.devices.find((item) => `zwave-${item.id}` === id)
    return { node: nodeOf(nodeId, nodeDevice?.deviceType), device: nodeDevice }
  })
  // An integration without endpoints gets an empty network, without the dead node.
  if (members.length === 0) return []
  // With five endpoints the dead node gets id 7. That id is free as long as the others run from 2
  // without gaps, since 1 is the controller itself. It has no device and no datapoints.
  const deadNode = {
    ...nodeOf(members.length + 2, null),
    status: 'dead',
    interviewStage: 'NodeInfo',
  }
  return [
    ...members,
    { node: { ...deadNode, productLabel: undefined, productDescription: 'Repeater' } },
  ]
}

/** Each pairing adds one of these devices, in turn. */
const joiningDevices = [
  (id: string) =>
    device(
      'lock',
      id,
      'Shed Lock',
      {},
      flag('unlock', 'Unlocked', false, { property_key: 'unlock' }),
      reading('battery', 'Battery', 100, '%', 0, { loggingType: 'None' }),
    ),
  (id: string) => switchDevice(id, 'Workbench Plug', 'power', false, true),
  (id: string) => detector(id, 'Shed Door Contact'),
  (id: string) => airSensor(id, 'Shed Air'),
]

/** Adds the next device to the network. Its values can be linked from now on. */
export function addNextNode(home: Home, integrationId: string, members: Member[]): Member {
  // Ids start at 2 even in an empty network. The id also picks the device: 8 % 4 = 0 adds the
  // lock, 9 the plug. If the node with the highest id leaves, the next pairing reuses its id and
  // adds the same kind of device.
  const nodeId = Math.max(1, ...members.map(({ node }) => node.id)) + 1
  const newDevice = {
    ...joiningDevices[nodeId % joiningDevices.length]!(`zwave-node-${nodeId}`),
    integrationId,
  }
  const newDatapoints = createZwaveDatapoints([newDevice], nodeId)
  const datapoints = home.buses.datapoints.get(integrationId)?.zwave
  if (datapoints) {
    datapoints.endpoints.push(...newDatapoints.endpoints)
    datapoints.values.push(...newDatapoints.values)
  } else home.buses.datapoints.set(integrationId, { zwave: newDatapoints })
  // Overrides the stage and status from `nodeOf`, because a node that has just joined is awake and
  // not interviewed yet, even if its product normally sleeps.
  const member: Member = {
    node: { ...nodeOf(nodeId, newDevice.deviceType), interviewStage: undefined, status: 'alive' },
    device: newDevice,
  }
  members.push(member)
  return member
}

/**
 * Takes a node out of the members and out of the home's datapoints, but leaves a device created
 * from it in the home. `member` must be an element of `members`, because `splice` would remove the
 * last one for an index of -1.
 */
export function removeNode(home: Home, integrationId: string, members: Member[], member: Member) {
  members.splice(members.indexOf(member), 1)
  const datapoints = home.buses.datapoints.get(integrationId)?.zwave
  if (!datapoints) return
  // Collected before the endpoints are filtered, because values refer to an endpoint and not to a
  // node. For the dead node this is empty, and the datapoints keep their contents.
  const removedEndpoints = datapoints.endpoints.filter(({ nodeId }) => nodeId === member.node.id)
  const isGone = (endpointId: string) => removedEndpoints.some(({ id }) => id === endpointId)
  datapoints.endpoints = datapoints.endpoints.filter(({ id }) => !isGone(id))
  datapoints.values = datapoints.values.filter(({ endpointId }) => !isGone(endpointId))
}
