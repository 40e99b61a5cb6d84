import { markRaw } from 'vue'
import { sharedRead } from '@/core/sharedRead'
import { readMatterNodes, type MatterAttribute } from '@/integrations/matter/nodes/matterNodes'

/** A property of a Matter node with what names its place. */
export interface MatterProperty extends MatterAttribute {
  nodeLabel?: string
  endpointId: string
  endpointNumber: number
}

/** All properties of all nodes, read once for all inputs of a dialog. */
export const useMatterProperties = sharedRead<MatterProperty[]>(async (integrationId) => {
  const nodes = await readMatterNodes(integrationId)
  return markRaw(
    nodes.flatMap(({ nodeLabel, endpoints }) =>
      endpoints.flatMap(({ endpointId, endpointNumber, properties }) =>
        properties.map((property) => ({ ...property, nodeLabel, endpointId, endpointNumber })),
      ),
    ),
  )
})

/** Within an endpoint and a cluster, where these are given, the properties in which a text is found. */
export function findProperties(
  properties: readonly MatterProperty[],
  search: string,
  endpointId?: string,
  clusterId?: number | null,
): MatterProperty[] {
  const wanted = search.toLowerCase()
  return properties.filter(
    (property) =>
      (!endpointId || property.endpointId === endpointId) &&
      (clusterId == null || property.clusterId === clusterId) &&
      [
        property.propertyId,
        property.nodeLabel,
        property.endpointNumber || '',
        property.clusterId,
        property.attributeId,
        property.clusterName,
        property.attributeName,
        property.propertyName,
      ].some((text) =>
        String(text ?? '')
          .toLowerCase()
          .includes(wanted),
      ),
  )
}

/** Names an endpoint by its node. One that no node has shows the beginning of its id. */
export function endpointLabel(properties: readonly MatterProperty[], id: string): string {
  const first = properties.find(({ endpointId }) => endpointId === id)
  return first
    ? `${first.nodeLabel || 'Matter Node'} · EP${first.endpointNumber}`
    : `Endpoint ${id.slice(0, 8)}…`
}
