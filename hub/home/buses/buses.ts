/*
 * Builds, for each integration of the home, the list of datapoints or Matter nodes that a user
 * could link to, and answers whether a given one exists. `createBuses` gives each integration its
 * own devices and calls the creator for its type. The result is kept in two maps by integration
 * id, which `hasDatapoint` searches.
 */
import type { DatapointSet as Linkable } from '@/devices/editor/references/datapoints'
import type { DatapointSet as Listed } from '@/integrations/datapoints/datapoints'
import type { MatterNode } from '@/integrations/matter/nodes/matterNodes'
import type { SentDevice, SentIntegration, SentRoom } from '../home'
import { createEntities } from './homeAssistant'
import { createGroupAddresses, type KnxAddress } from './knx'
import { createMatterNodes } from './matter'
import { createZwaveDatapoints, createZigbeeDatapoints } from './wireless'
import { boilerRegisters, ventilationObjects } from './registers'

/** The response to a request for the datapoints of an integration. */
export type Datapoints = Partial<
  Omit<Linkable, 'knx'> & Omit<Listed, 'knx'> & { knx: KnxAddress[] }
>

/** The datapoints or Matter nodes that each integration can reach, by integration id. */
export interface Buses {
  /**
   * Matter integrations have no entry here, as their nodes are in the other map.
   */
  datapoints: Map<string, Datapoints>
  matterNodes: Map<string, MatterNode[]>
}

/** Creates the datapoints of each integration, and links the values of its devices to them. */
export function createBuses(
  integrations: SentIntegration[],
  devices: SentDevice[],
  rooms: SentRoom[],
  extraAddresses: number,
): Buses {
  const buses: Buses = { datapoints: new Map(), matterNodes: new Map() }
  for (const { id, integrationType } of integrations) {
    // Two integrations of the same type thus do not see each other's devices.
    const ownDevices = devices.filter(({ integrationId }) => integrationId === id)
    // Other types get no entry in either map, and `hasDatapoint` returns false for them.
    switch (integrationType) {
      case 'knx':
        buses.datapoints.set(id, { knx: createGroupAddresses(ownDevices, rooms, extraAddresses) })
        break
      case 'matter':
        buses.matterNodes.set(id, createMatterNodes(ownDevices))
        break
      case 'homeassistant':
        buses.datapoints.set(id, { homeassistant: createEntities(ownDevices, rooms) })
        break
      case 'zwave':
        buses.datapoints.set(id, { zwave: createZwaveDatapoints(ownDevices) })
        break
      case 'zigbee':
        buses.datapoints.set(id, { zigbee: createZigbeeDatapoints(ownDevices) })
        break
      case 'modbus':
        // These registers do not depend on the devices of the integration.
        buses.datapoints.set(id, { modbus: boilerRegisters() })
        break
      case 'bacnet':
        buses.datapoints.set(id, { bacnet: ventilationObjects() })
        break
    }
  }
  return buses
}

/** True if an integration has the datapoint with this id or group address. */
export function hasDatapoint(
  { datapoints, matterNodes }: Buses,
  integrationId: string,
  datapointId: string,
) {
  // An unknown integration gives an empty object, so each of the checks below finds nothing
  // instead of failing.
  const { knx, homeassistant, zwave, zigbee } = datapoints.get(integrationId) ?? {}
  const isMatch = ({ id }: { id: string }) => id === datapointId
  // KNX is compared by group address and Matter by property id, while the others use the id of the
  // datapoint. A missing list yields undefined, which `Boolean` turns into false.
  return Boolean(
    knx?.some(({ groupAddress }) => groupAddress === datapointId) ||
    homeassistant?.some(isMatch) ||
    zwave?.values.some(isMatch) ||
    zigbee?.clusters.some(({ attributes }) => attributes.some(isMatch)) ||
    matterNodes
      .get(integrationId)
      ?.some(({ endpoints }) =>
        endpoints.some(({ properties }) =>
          properties.some(({ propertyId }) => propertyId === datapointId),
        ),
      ),
  )
}
