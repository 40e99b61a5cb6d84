/*
 * Fetches what an integration offers for linking and turns the answer into one `DatapointSet`. The
 * loader requests the datapoints by integration id, then picks out the list for each kind of
 * integration, down to nested endpoints and attributes. A missing list becomes an empty one, so
 * code that searches or groups datapoints can loop without checking first. KNX addresses take an
 * extra step that drops entries without a usable address.
 */
import { markRaw } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, recordsOrEmpty } from '@/core/parseRecords'
import { createSharedLoader } from '@/core/createSharedLoader'
import { apiJson } from '@/core/transport'
import type { Dpt } from '../deviceClasses'

/* The datapoints of an integration: what a device value can be linked to. */

export interface KnxGroupAddress {
  groupAddress: string
  addressName?: string
  dpt?: Dpt
  /**
   * `dptOf` falls back to this field if `dpt` is empty.
   */
  dptType?: Dpt
  knx_address_id?: string
}

export interface HaEntity {
  /**
   * A link stores this id as `haEntityId`, next to the `entityId`.
   */
  id: string
  entityId: string
  domain: string
  friendlyName?: string
  haAreaName?: string
  state?: unknown
  attributes?: Record<string, unknown>
}

export interface ZwaveEndpoint {
  id: string
  nodeId: number
  endpointIndex: number
  label?: string
}
export interface ZwaveValue {
  id: string
  /**
   * The `id` of a `ZwaveEndpoint`. Endpoints and values arrive as two flat lists that are joined
   * by it.
   */
  endpointId: string
  ccId: number
  ccName: string
  propertyName: string
  label?: string
  unit?: string
  dataType: string
  isWritable: boolean
}

export interface ZigbeeNode {
  ieeeAddress: string
  label: string
  endpoints: { id: string; endpointNumber: number }[]
}
export interface ZigbeeCluster {
  id: string
  endpointId: string
  clusterId: number
  clusterName: string
  attributes: { id: string; attributeName: string; dataType: string; isWritable: boolean }[]
}

export interface DatapointSet {
  knx: KnxGroupAddress[]
  homeassistant: HaEntity[]
  zwave: { endpoints: ZwaveEndpoint[]; values: ZwaveValue[] }
  zigbee: { nodes: ZigbeeNode[]; clusters: ZigbeeCluster[] }
}

/** Returns an empty array if the field is missing or isn't a list. */
const listIn = <T extends object>(group: unknown, name: string) =>
  recordsOrEmpty<T>(isRecord(group) && group[name])

function addressesIn(answer: unknown): KnxGroupAddress[] {
  const allAddresses = listIn<KnxGroupAddress>(answer, 'knx')
  // The declared type doesn't prove that the answer contains a string, so this has to be tested at
  // run time.
  const isUsable = ({ groupAddress }: KnxGroupAddress) =>
    typeof groupAddress === 'string' && groupAddress.trim() !== ''
  // With 12 such entries, the log gives the count 12 and shows the first five. The other addresses
  // can still be chosen.
  const unusable = allAddresses.filter((address) => !isUsable(address))
  if (!unusable.length) return allAddresses
  console.error(
    `[KNXReferenceInput] ${unusable.length} addresses have no group address:`,
    unusable.slice(0, 5),
  )
  return allAddresses.filter(isUsable)
}

/** Loads the datapoints of an integration once for all inputs of a dialog. */
export const useDatapoints = createSharedLoader<DatapointSet>(async (integrationId) => {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/datapoints`)
  // If the answer isn't a record, both are undefined and their lists come out empty.
  const { zwave, zigbee } = isRecord(answer) ? answer : {}
  // There can be thousands of datapoints, and they never change, so Vue needn't make them reactive.
  return markRaw({
    knx: addressesIn(answer),
    homeassistant: listIn(answer, 'homeassistant'),
    zwave: { endpoints: listIn(zwave, 'endpoints'), values: listIn(zwave, 'values') },
    zigbee: {
      nodes: listIn<ZigbeeNode>(zigbee, 'nodes').map((node) => ({
        ...node,
        endpoints: listIn(node, 'endpoints'),
      })),
      clusters: listIn<ZigbeeCluster>(zigbee, 'clusters').map((cluster) => ({
        ...cluster,
        attributes: listIn(cluster, 'attributes'),
      })),
    },
  })
})
