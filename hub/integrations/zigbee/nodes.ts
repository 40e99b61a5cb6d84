/*
 * Builds the nodes of a simulated Zigbee network from the datapoints that the home keeps per
 * integration, and changes both together when a node joins or leaves. `membersOf` pairs each
 * datapoint node with its device; the caller keeps that list and passes it back to the functions
 * that change it. Endpoints, clusters and values are not stored in a member: `withEndpoints` looks
 * them up by IEEE address on every call. A joining node gets its datapoints at once, but shows
 * them only after its interview.
 */
import type { ZigbeeEndpoint, ZigbeeNode } from '@/integrations/zigbee/zigbee'
import { createZigbeeDatapoints } from '../../home/buses/wireless'
import { airSensor, detector, light } from '../../home/deviceBuilders'
import type { Home, SentDevice } from '../../home/home'

/** A node of the network, and the device that can be created from it. */
export interface Member {
  node: ZigbeeNode
  device?: SentDevice
}

const HOME_AUTOMATION = 260
const manufacturers = ['Lindgrove', 'Fernhall', 'Quiet Oak']

/**
 * Derives made-up but repeatable details from the position `at`. A `binary_sensor` at position 2
 * becomes model `BINARY-SENSOR-12` with link quality 255 - 74 = 181. The remainder keeps the link
 * quality between 96 and 255.
 */
function createNode(ieeeAddress: string, device: SentDevice | undefined, at: number): ZigbeeNode {
  // A device without a single settable value counts as battery powered. Without a device this is
  // undefined, so the node becomes a mains-powered router.
  const onBattery = device?.values.every(({ modeSettable }) => modeSettable === false)
  return {
    ieeeAddress,
    manufacturerName: manufacturers[at % manufacturers.length],
    modelId: `${(device?.deviceType ?? 'node').replace('_', '-').toUpperCase()}-${10 + at}`,
    deviceType: onBattery ? 'EndDevice' : 'Router',
    powerSource: onBattery ? 'Battery' : 'Mains (single phase)',
    linkQuality: 255 - ((at * 37) % 160),
    available: true,
    interviewCompleted: true,
  }
}

export const membersOf = (home: Home, integrationId: string): Member[] =>
  (home.buses.datapoints.get(integrationId)?.zigbee?.nodes ?? []).map((datapointNode, at) => {
    // The first endpoint's id carries the device id, so `zigbee-abc-1` belongs to device `abc`. A
    // node without a match stays in the list, but has no device.
    const device = home.devices.find(
      ({ id }) => datapointNode.endpoints[0]?.id === `zigbee-${id}-1`,
    )
    return { node: createNode(datapointNode.ieeeAddress, device, at), device }
  })

/**
 * Returns a node with its endpoints, clusters and current values. It has no endpoints until its
 * interview is completed.
 */
export function withEndpoints(
  home: Home,
  integrationId: string,
  { node, device }: Member,
): ZigbeeNode {
  const lastSeen = new Date().toISOString()
  // The client can tell an unfinished interview by the empty list, even though the datapoints
  // exist already.
  if (!node.interviewCompleted) return { ...node, lastSeen, endpoints: [] }
  const datapoints = home.buses.datapoints.get(integrationId)?.zigbee
  const datapointNode = datapoints?.nodes.find(
    ({ ieeeAddress }) => ieeeAddress === node.ieeeAddress,
  )
  const endpoints = (datapointNode?.endpoints ?? []).map(
    ({ id, endpointNumber }): ZigbeeEndpoint => ({
      id,
      endpointNumber,
      profileId: HOME_AUTOMATION,
      clusters: [
        {
          id: `${id}-0`,
          clusterId: 0,
          clusterName: 'Basic',
          direction: 'input',
          attributes: [node.manufacturerName, node.modelId].map((currentValue, index) => ({
            id: `${id}-0-${index}`,
            attributeId: 4 + index,
            attributeName: ['manufacturerName', 'modelId'][index]!,
            dataType: 'string',
            currentValue,
          })),
        },
        ...(datapoints?.clusters ?? [])
          .filter(({ endpointId }) => endpointId === id)
          .map(({ attributes, ...cluster }) => ({
            ...cluster,
            direction: 'input',
            attributes: attributes.map((attribute, attributeId) => ({
              ...attribute,
              attributeId,
              currentValue: device?.values.find(
                ({ valueKey }) => valueKey === attribute.attributeName,
              )?.currentValue,
            })),
          })),
        { id: `${id}-25`, clusterId: 25, clusterName: 'OTA Upgrade', direction: 'output' },
      ],
    }),
  )
  return { ...node, lastSeen, endpoints }
}

/**
 * Devices that join one after the other while the network is open. The interview of the last device
 * never ends, to show how the client handles this.
 */
const joiningDevices = [
  (id: string) => airSensor(id, 'Attic Air'),
  (id: string) => light(id, 'Stairs Light', false, { brightness: 60 }),
  (id: string) => detector(id, 'Attic Hatch Contact'),
]

/** Adds the next waiting device to the network. Returns undefined if all of them have joined. */
export function addNextNode(
  home: Home,
  integrationId: string,
  members: Member[],
): Member | undefined {
  // The ids come from the position in the list, so they are the same on every call. If
  // `zigbee-joined-1` and `zigbee-joined-3` are members, the second device joins next. A removed
  // device is no longer a member and can therefore join again.
  const nextDevice = joiningDevices
    .map((make, at) => make(`zigbee-joined-${at + 1}`))
    .find(({ id }) => !members.some(({ device }) => device?.id === id))
  if (!nextDevice) return undefined
  const device = { ...nextDevice, integrationId }
  const at = 40 + members.length
  const newDatapoints = createZigbeeDatapoints([device], at)
  // The home's datapoints have to be extended too, because `withEndpoints` finds the endpoints and
  // clusters of the new node only there.
  const datapoints = home.buses.datapoints.get(integrationId)?.zigbee
  if (datapoints) {
    datapoints.nodes.push(...newDatapoints.nodes)
    datapoints.clusters.push(...newDatapoints.clusters)
  } else home.buses.datapoints.set(integrationId, { zigbee: newDatapoints })
  // Uses the address from the new datapoints, since the address is the only link between a member
  // and its datapoint node.
  const node = createNode(newDatapoints.nodes[0]!.ieeeAddress, device, at)
  const member = { node: { ...node, interviewCompleted: false }, device }
  members.push(member)
  return member
}

/** False for the last of `joiningDevices`, whose interview never ends. */
export const completesInterview = ({ device }: Member) =>
  device?.id !== `zigbee-joined-${joiningDevices.length}`

/**
 * Removes the node from the members and its datapoints from the home. A device that was created
 * from it stays in `home.devices`. `member` must be an element of `members`: for any other object
 * `indexOf` gives -1, and `splice` would remove the last member.
 */
export function removeNode(home: Home, integrationId: string, members: Member[], member: Member) {
  members.splice(members.indexOf(member), 1)
  const datapoints = home.buses.datapoints.get(integrationId)?.zigbee
  if (!datapoints) return
  const { ieeeAddress } = member.node
  // Has to be read before the nodes are filtered. Clusters know only their endpoint, not their
  // node, so these ids are needed to find the clusters to drop.
  const removedEndpoints =
    datapoints.nodes.find((node) => node.ieeeAddress === ieeeAddress)?.endpoints ?? []
  datapoints.nodes = datapoints.nodes.filter((node) => node.ieeeAddress !== ieeeAddress)
  datapoints.clusters = datapoints.clusters.filter(
    ({ endpointId }) => !removedEndpoints.some(({ id }) => id === endpointId),
  )
}
