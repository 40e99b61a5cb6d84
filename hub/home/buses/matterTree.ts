/*
 * Converts nodes to the tree of endpoints and properties that the datapoints integration uses,
 * taking the values from the devices passed in where it can.
 */
import type { MatterNodeTree } from '@/integrations/datapoints/datapoints'
import type { MatterNode } from '@/integrations/matter/nodes/matterNodes'
import type { SentDevice, SentValue } from '../home'

/** Returns the nodes with the current values of their properties. */
export function matterTree(nodes: MatterNode[], devices: SentDevice[]): MatterNodeTree[] {
  // The keys must have the same form as the `propertyId` that `propertiesOf` in `matter.ts`
  // builds, or the lookup below finds nothing.
  const values = new Map(
    devices.flatMap(({ id, values }) =>
      values.map((value): [string, SentValue] => [`${id}/${value.valueKey}`, value]),
    ),
  )
  return nodes.map(({ node_id, vendorId, productId, available = false, endpoints }) => ({
    node_id,
    vendor_id: vendorId,
    product_id: productId,
    available,
    endpoints: endpoints.map(({ endpointId, endpointNumber, clusterIds, properties }) => ({
      endpoint_id: endpointId,
      endpoint_number: endpointNumber,
      cluster_ids: clusterIds,
      properties: properties.map((property) => {
        // Undefined for the information attributes of endpoint 0, which then keep their own value.
        // Readings of 0 or false are kept too, because `??` only replaces null and undefined.
        const value = values.get(property.propertyId)
        return {
          propertyId: property.propertyId,
          propertyName: property.propertyName,
          clusterId: property.clusterId,
          attributeId: property.attributeId,
          currentValue: value?.currentValue ?? property.currentValue ?? null,
          last_updated: value?.lastUpdated ?? property.lastUpdated,
          is_writable: property.isWritable,
        }
      }),
    })),
  }))
}
