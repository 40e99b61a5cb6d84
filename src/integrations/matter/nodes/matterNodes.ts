import { markRaw } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, recordsOrEmpty, fillDefaults } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'

/** A device on the hub's Matter network. */
export interface MatterNode {
  /**
   * A number of up to 20 digits. It is stored as a text, because a JavaScript number can't hold so
   * many digits.
   */
  node_id: string
  nodeLabel?: string
  vendorId?: number
  productId?: number
  available?: boolean
  commissionedAt?: string
  metadata?: {
    vendor_name?: string
    product_name?: string
    /** "complete", "failed", or another word while the hub is still reading the node. */
    interview_status?: string
    endpoints_interviewed?: number
    total_endpoints?: number
  }
  endpoints: MatterEndpoint[]
}

export interface MatterEndpoint {
  endpointId: string
  /** Endpoint 0 is the node itself. */
  endpointNumber: number
  deviceType?: string
  metadata?: { device_type_id?: number }
  clusterIds: number[]
  clusters?: Record<number, { name?: string }>
  properties: MatterAttribute[]
}

export interface MatterAttribute {
  propertyId: string
  clusterId: number
  attributeId: number
  propertyName?: string
  attributeName?: string
  clusterName?: string
  dataType?: string
  currentValue?: unknown
  lastUpdated?: string
  isWritable: boolean
}

/**
 * Loads all nodes of a network, with their endpoints and attributes. Some hubs write the fields'
 * names in camelCase, others in snake_case, so the names are unified.
 */
export async function readMatterNodes(integrationId: string): Promise<MatterNode[]> {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-nodes`)
  const nodes = recordsOrEmpty<RawRecord>(answer).map(nodeOf)
  // Not reactive, because a network has too many attributes for Vue to observe.
  return markRaw(nodes.filter(({ node_id }) => node_id))
}

type RawRecord = Record<string, unknown>

const toCamelCase = (name: string) => name.replace(/_([a-z])/g, (_, letter) => letter.toUpperCase())
const toSnakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

const renameFields = (record: unknown, toSpelling: typeof toCamelCase): RawRecord =>
  Object.fromEntries(
    Object.entries(isRecord(record) ? record : {})
      .filter(([, value]) => value !== null)
      .map(([name, value]) => [toSpelling(name), value]),
  )

function nodeOf(record: RawRecord): MatterNode {
  const { nodeId, metadata, endpoints, ...fields } = renameFields(record, toCamelCase)
  return {
    ...fields,
    node_id: String(nodeId ?? ''),
    metadata: renameFields(metadata, toSnakeCase),
    endpoints: recordsOrEmpty<RawRecord>(endpoints).map(endpointOf),
  }
}

function endpointOf(record: RawRecord): MatterEndpoint {
  const { metadata, properties, ...fields } = renameFields(record, toCamelCase)
  const endpoint = fillDefaults(fields as unknown as MatterEndpoint, {
    endpointId: '',
    clusterIds: [],
  })
  return {
    ...endpoint,
    clusterIds: endpoint.clusterIds.filter((id) => id !== null),
    metadata: renameFields(metadata, toSnakeCase),
    properties: recordsOrEmpty<RawRecord>(properties).map(attributeOf),
  }
}

function attributeOf(record: RawRecord): MatterAttribute {
  const { propertyId, clusterId, attributeId, isWritable, ...fields } = renameFields(
    record,
    toCamelCase,
  )
  return {
    ...fields,
    propertyId: String(propertyId ?? ''),
    clusterId: Number(clusterId),
    attributeId: Number(attributeId),
    isWritable: isWritable === true,
  }
}

/** The devices that were created for a node. `customDevices` are those of an unknown type. */
export interface CreatedDevices {
  newDeviceIds?: string[]
  customDevices?: unknown[]
  /** How many old devices of the node were deleted before the new ones were created. */
  previousDeviceCount?: number
}

/** Nodes can take long to respond, above all those that sleep. */
const slow = { slow: true }

export const createNodeDevices = (integrationId: string, nodeId: string) =>
  apiSend<CreatedDevices | null>(
    'POST',
    apiPath`/integrations/${integrationId}/matter/nodes/${nodeId}/create-devices`,
    null,
    slow,
  )

export const interviewNode = (integrationId: string, nodeId: string) =>
  apiSend<CreatedDevices | null>(
    'POST',
    apiPath`/integrations/${integrationId}/matter/nodes/${nodeId}/interview`,
    null,
    slow,
  )

export const deleteNode = (integrationId: string, nodeId: string) =>
  apiDelete(apiPath`/integrations/${integrationId}/matter-nodes/${nodeId}`, slow)
