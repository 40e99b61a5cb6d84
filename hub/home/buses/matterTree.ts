import type { MatterNodeTree } from '@/integrations/datapoints/datapoints'
import type { SentDevice, SentValue } from '../home'
import type { MatterNode } from './matter'

/** The nodes with what each of their properties stands at. */
export function matterTree(nodes: MatterNode[], devices: SentDevice[]): MatterNodeTree[] {
  const values = new Map(
    devices.flatMap(({ id, values }) =>
      values.map((value): [string, SentValue] => [`${id}/${value.valueKey}`, value]),
    ),
  )
  return nodes.map(({ nodeId, endpoints }, index) => ({
    node_id: Number(nodeId),
    vendor_id: 0x1200 + index,
    product_id: 0x10 + index,
    available: true,
    endpoints: endpoints.map(({ endpointId, endpointNumber, properties }) => ({
      endpoint_id: endpointId,
      endpoint_number: endpointNumber,
      cluster_ids: [...new Set(properties.map(({ clusterId }) => clusterId))],
      properties: properties.map((property) => {
        const value = values.get(property.propertyId)
        return {
          propertyId: property.propertyId,
          propertyName: property.propertyName,
          clusterId: property.clusterId,
          attributeId: property.attributeId,
          currentValue: value?.currentValue ?? null,
          last_updated: value?.lastUpdated,
          is_writable: property.isWritable,
        }
      }),
    })),
  }))
}
