import { markRaw } from 'vue'
import { createSharedLoader } from '@/core/createSharedLoader'
import { readMatterNodes, type MatterAttribute } from '@/integrations/matter/nodes/matterNodes'

/** A property of a Matter node, with the node and endpoint that it belongs to. */
export interface MatterProperty extends MatterAttribute {
  nodeLabel?: string
  endpointId: string
  endpointNumber: number
}

/** Loads the properties of all nodes once for all inputs of a dialog. */
export const useMatterProperties = createSharedLoader<MatterProperty[]>(async (integrationId) => {
  const nodes = await readMatterNodes(integrationId)
  return markRaw(
    nodes.flatMap(({ nodeLabel, endpoints }) =>
      endpoints.flatMap(({ endpointId, endpointNumber, properties }) =>
        properties.map((property) => ({ ...property, nodeLabel, endpointId, endpointNumber })),
      ),
    ),
  )
})

/** Returns the properties that match the search. `endpointId` and `clusterId` limit the result. */
export function findProperties(
  properties: readonly MatterProperty[],
  search: string,
  endpointId?: string,
  clusterId?: number | null,
): MatterProperty[] {
  const searchText = search.toLowerCase()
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
          .includes(searchText),
      ),
  )
}

/**
 * Returns a label with the node's name, or the beginning of the id if no node has this endpoint.
 */
export function endpointLabel(properties: readonly MatterProperty[], id: string): string {
  const first = properties.find(({ endpointId }) => endpointId === id)
  return first
    ? `${first.nodeLabel || 'Matter Node'} · EP${first.endpointNumber}`
    : `Endpoint ${id.slice(0, 8)}…`
}
