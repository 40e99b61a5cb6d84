import { markRaw } from 'vue'
import { apiPath } from '@/core/apiPath'
import { hubList, isRecord } from '@/core/hubList'
import { sharedRead } from '@/core/sharedRead'
import { apiJson } from '@/core/transport'

/** A property of a Matter node with what names its place. */
export interface MatterProperty {
  propertyId: string
  clusterId: number
  attributeId: number
  propertyName?: string
  dataType?: string
  isWritable: boolean
  clusterName?: string
  attributeName?: string
  nodeLabel?: string
  endpointId?: string
  endpointNumber?: number
}

type Raw = Record<string, unknown>

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** Hubs name these fields in either way. */
function field<T>(record: Raw, name: string): T {
  const snake = name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
  return (record[name] ?? record[snake]) as T
}

/** All properties of all nodes, read once for all inputs of a dialog. */
export const useMatterProperties = sharedRead<MatterProperty[]>(async (integrationId) => {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-nodes`)
  const nodes = Array.isArray(answer) ? hubList<Raw>(answer, null) : []
  return markRaw(
    nodes.flatMap((node) =>
      listOf(node.endpoints).flatMap((endpoint) =>
        listOf(endpoint.properties).map((property) => ({
          propertyId: String(field(property, 'propertyId') ?? ''),
          clusterId: Number(field(property, 'clusterId')),
          attributeId: Number(field(property, 'attributeId')),
          propertyName: field<string>(property, 'propertyName'),
          dataType: field<string>(property, 'dataType'),
          isWritable: field(property, 'isWritable') === true,
          clusterName: field<string>(property, 'clusterName'),
          attributeName: field<string>(property, 'attributeName'),
          nodeLabel: field<string>(node, 'nodeLabel'),
          endpointId: field<string>(endpoint, 'endpointId'),
          endpointNumber: field<number>(endpoint, 'endpointNumber'),
        })),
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
