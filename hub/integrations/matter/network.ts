import { randomInt } from 'node:crypto'
import type { MatterNode } from '@/integrations/matter/nodes/matterNodes'
import { nodeOf } from '../../home/buses/matter'
import { airSensor, detector, light, switchDevice } from '../../home/deviceBuilders'
import { settingsOf } from '../../home/deviceClasses'
import type { SentDevice } from '../../home/home'
import type { Hub } from '../../hub'
import { HubError } from '../../http'

/** Devices that can still be paired. Each pairing adds the next device in this list. */
const pairableDevices: (() => SentDevice)[] = [
  () => detector('terrace-door-contact', 'Terrace Door Contact', 'sensor_door'),
  () => light('guest-lamp', 'Guest Lamp', false, { brightness: 60, kelvin: 2700 }),
  () => switchDevice('coffee-machine', 'Coffee Machine', 'coffee_maker', false),
]

/** Manages the nodes of one Matter controller, and the devices that are created from them. */
export function createNetwork({ home, emit }: Hub, integrationId: string) {
  const nodes = home.buses.matterNodes.get(integrationId) ?? []
  home.buses.matterNodes.set(integrationId, nodes)
  /**
   * The device of each endpoint, by endpoint id. An entry stays when its device is deleted, so that
   * the device can be created again.
   */
  const devicesByEndpoint = new Map<string, SentDevice>()
  for (const device of home.devices) {
    if (device.integrationId === integrationId) devicesByEndpoint.set(`${device.id}/1`, device)
  }
  /** Endpoints that the interview hasn't read yet, by node id. */
  const unreadEndpoints = new Map<string, MatterNode['endpoints']>()
  let pairedCount = 0

  const devicesOf = (node: MatterNode) => {
    const ids = new Set(node.endpoints.map(({ endpointId }) => endpointId))
    return home.devices.filter(({ id }) => ids.has(`${id}/1`))
  }

  function addNode(device: SentDevice): MatterNode {
    device.integrationId = integrationId
    device.createdAt = device.updatedAt = new Date().toISOString()
    const plan = home.deviceClasses.find(
      ({ deviceClass }) => deviceClass.classId === device.deviceType,
    )
    if (plan) device.settings = settingsOf(device, plan)
    const node = nodeOf(device, nodes.length)
    devicesByEndpoint.set(`${device.id}/1`, device)
    nodes.push(node)
    return node
  }

  function removeDevices(node: MatterNode): number {
    const deletedDevices = devicesOf(node)
    for (const device of deletedDevices) {
      home.devices.splice(home.devices.indexOf(device), 1)
      emit('device:deleted', { id: device.id })
    }
    return deletedDevices.length
  }

  function createDevices(node: MatterNode): SentDevice[] {
    const newDevices = node.endpoints.flatMap(({ endpointId }) => {
      const device = devicesByEndpoint.get(endpointId)
      return device && !home.devices.includes(device) ? [device] : []
    })
    for (const device of newDevices) {
      home.devices.push(device)
      emit('device:created', device)
    }
    return newDevices
  }

  return {
    nodes,
    createDevices,

    /** Adds two nodes with a problem: the interview of one has failed, the other is offline. */
    addFaultyNodes() {
      const sensor = addNode(airSensor('attic-climate', 'Attic Climate'))
      unreadEndpoints.set(sensor.node_id, sensor.endpoints)
      sensor.endpoints = []
      sensor.metadata = { ...sensor.metadata, interview_status: 'failed', endpoints_interviewed: 0 }
      const plug = addNode(switchDevice('shed-pump', 'Shed Pump', 'water_pump', false))
      Object.assign(plug, {
        endpoints: [],
        available: false,
        metadata: { interview_status: 'failed' },
      })
    },

    pairDevice(): SentDevice[] {
      const createDevice = pairableDevices[pairedCount++]
      if (!createDevice) throw new HubError(504, 'No device answers to this code')
      return createDevices(addNode(createDevice()))
    },

    interview(node: MatterNode) {
      if (!node.available) throw new HubError(504, 'The node does not answer')
      const previousDeviceCount = removeDevices(node)
      node.endpoints = unreadEndpoints.get(node.node_id) ?? node.endpoints
      unreadEndpoints.delete(node.node_id)
      node.metadata = { ...node.metadata, interview_status: 'complete', endpoints_interviewed: 2 }
      return { previousDeviceCount, newDevices: createDevices(node) }
    },

    remove(node: MatterNode) {
      removeDevices(node)
      nodes.splice(nodes.indexOf(node), 1)
    },
  }
}

export type MatterNetwork = ReturnType<typeof createNetwork>

const hexOf = (digits: number) =>
  Array.from({ length: digits }, () => randomInt(16).toString(16))
    .join('')
    .toUpperCase()

/** Returns random ids for a new Matter fabric. */
export const newFabric = () => ({ fabricId: hexOf(16), compressedFabricId: hexOf(16) })
