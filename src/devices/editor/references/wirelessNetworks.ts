/*
 * Flattens a `DatapointSet` into a list of endpoints and a list of datapoints, where a point's
 * `endpointId` names the `value` of its endpoint. The two network objects hold no state and differ
 * in how they build these lists, in their texts and in the fields of their link. `toReference`
 * turns a chosen point into the link's config, and `idsOf` reads the same two ids back out of it.
 */
import type { DatapointSet } from './datapoints'
import type { ZigbeeReferenceConfig, ZwaveReferenceConfig } from './references'

/*
 * Brings Zigbee and Z-Wave devices into one shape, so that `WirelessReferenceInput` works for both:
 * a device has endpoints, and an endpoint has datapoints.
 */

interface Endpoint {
  value: string
  label: string
  /**
   * Set for Zigbee, where it holds the node's label. Z-Wave writes the node into `label` instead.
   */
  group?: string
}

interface Datapoint {
  id: string
  endpointId: string
  name: string
  /** The heading under which the datapoint is listed. */
  group: string
  dataType: string
  unit?: string
  isWritable: boolean
}

/**
 * `Point` is the network's own row type, so that `toReference` can read fields that `Datapoint`
 * lacks, such as `ccId`.
 */
export interface WirelessNetwork<Config, Point extends Datapoint = Datapoint> {
  icon: string
  texts: {
    endpoint: string
    datapoint: string
    chooseDatapoint: string
    loading: string
    noEndpoints: string
    noDatapoints?: string
  }
  endpoints(set: DatapointSet): Endpoint[]
  datapoints(set: DatapointSet): Point[]
  toReference(point: Point): Config
  /** Returns the ids of the endpoint and the datapoint. */
  idsOf(config: Config): readonly [string, string]
}

/**
 * Uses the first name seen for a `ccId` as the heading of all its values. Otherwise two values
 * with `ccId` 5 but different names would end up under two headings.
 */
function zwaveDatapoints({ zwave }: DatapointSet) {
  const classNames = new Map<number, string>()
  for (const { ccId, ccName } of zwave.values) {
    if (!classNames.has(ccId)) classNames.set(ccId, ccName)
  }
  // An empty label falls back to `propertyName`. `map` creates a new array, so `sort` leaves
  // `zwave.values` in its own order. Comparing `ccId` after the heading keeps classes with equal
  // names from being mixed.
  return zwave.values
    .map((value) => ({
      ...value,
      name: value.label || value.propertyName,
      group: classNames.get(value.ccId)!,
    }))
    .sort((one, other) => one.group.localeCompare(other.group) || one.ccId - other.ccId)
}

export const zwaveNetwork: WirelessNetwork<
  ZwaveReferenceConfig,
  ReturnType<typeof zwaveDatapoints>[number]
> = {
  icon: 'electrical_services',
  texts: {
    endpoint: 'Z-Wave endpoint',
    datapoint: 'Property',
    chooseDatapoint: 'Select property…',
    loading: 'Loading Z-Wave endpoints…',
    noEndpoints: 'No Z-Wave endpoints found for this integration.',
    noDatapoints: 'No properties for this endpoint.',
  },
  endpoints: ({ zwave }) =>
    zwave.endpoints.map(({ id, nodeId, endpointIndex, label }) => ({
      value: id,
      label: `Node ${nodeId}, Endpoint ${endpointIndex}${label ? ` – ${label}` : ''}`,
    })),
  datapoints: zwaveDatapoints,
  toReference: ({ id, endpointId, propertyName, ccId, ccName, label, unit }) => ({
    zwaveValueId: id,
    zwaveEndpointId: endpointId,
    propertyName,
    ccId,
    ccName,
    label,
    unit,
  }),
  idsOf: ({ zwaveEndpointId, zwaveValueId }) => [zwaveEndpointId, zwaveValueId],
}

const zigbeeDatapoints = ({ zigbee }: DatapointSet) =>
  zigbee.clusters.flatMap(({ endpointId, clusterId, clusterName, attributes }) =>
    attributes.map((attribute) => ({
      ...attribute,
      endpointId,
      clusterId,
      name: attribute.attributeName,
      group: clusterName,
    })),
  )

export const zigbeeNetwork: WirelessNetwork<
  ZigbeeReferenceConfig,
  ReturnType<typeof zigbeeDatapoints>[number]
> = {
  icon: 'hub',
  texts: {
    endpoint: 'Zigbee endpoint',
    datapoint: 'Cluster attribute',
    chooseDatapoint: 'Select attribute…',
    loading: 'Loading Zigbee data…',
    noEndpoints: 'No Zigbee endpoints found for this integration.',
  },
  endpoints: ({ zigbee }) =>
    zigbee.nodes.flatMap(({ label, endpoints }) =>
      endpoints.map(({ id, endpointNumber }) => ({
        value: id,
        label: `Endpoint ${endpointNumber}`,
        group: label,
      })),
    ),
  datapoints: zigbeeDatapoints,
  // `group` is the cluster's name here, because `zigbeeDatapoints` stores it in that field.
  toReference: ({ id, endpointId, attributeName, clusterId, group }) => ({
    zigbeeAttributeId: id,
    zigbeeEndpointId: endpointId,
    attributeName,
    clusterId,
    clusterName: group,
  }),
  idsOf: ({ zigbeeEndpointId, zigbeeAttributeId }) => [zigbeeEndpointId, zigbeeAttributeId],
}
