import { markRaw } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, recordsOf, withDefaults } from '@/core/hubList'
import { apiDelete, apiJson, apiSend } from '@/core/transport'

/** A device on the hub's Matter network, as the hub tells of it. */
export interface MatterNode {
  /** A number of up to 20 digits, as text. */
  node_id: string
  nodeLabel?: string
  vendorId?: number
  productId?: number
  available?: boolean
  commissionedAt?: string
  metadata?: {
    vendor_name?: string
    product_name?: string
    /** "complete", "failed"; anything else is on its way. */
    interview_status?: string
    endpoints_interviewed?: number
    total_endpoints?: number
  }
  endpoints: MatterEndpoint[]
}

export interface MatterEndpoint {
  endpointId: string
  /** 0 stands for the node itself. */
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

/** All nodes of a network with all that they tell. Hubs write the fields' names in either way. */
export async function readMatterNodes(integrationId: string): Promise<MatterNode[]> {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-nodes`)
  const nodes = recordsOf<Raw>(answer).map(nodeOf)
  // All that a network knows of itself: far too much to watch.
  return markRaw(nodes.filter(({ node_id }) => node_id))
}

type Raw = Record<string, unknown>

const camel = (name: string) => name.replace(/_([a-z])/g, (_, letter) => letter.toUpperCase())
const snake = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

const renamed = (record: unknown, spell: typeof camel): Raw =>
  Object.fromEntries(
    Object.entries(isRecord(record) ? record : {})
      .filter(([, value]) => value !== null)
      .map(([name, value]) => [spell(name), value]),
  )

function nodeOf(record: Raw): MatterNode {
  const { nodeId, metadata, endpoints, ...about } = renamed(record, camel)
  return {
    ...about,
    node_id: String(nodeId ?? ''),
    metadata: renamed(metadata, snake),
    endpoints: recordsOf<Raw>(endpoints).map(endpointOf),
  }
}

function endpointOf(record: Raw): MatterEndpoint {
  const { metadata, properties, ...about } = renamed(record, camel)
  const known = withDefaults(about as unknown as MatterEndpoint, { endpointId: '', clusterIds: [] })
  return {
    ...known,
    clusterIds: known.clusterIds.filter((id) => id !== null),
    metadata: renamed(metadata, snake),
    properties: recordsOf<Raw>(properties).map(attributeOf),
  }
}

function attributeOf(record: Raw): MatterAttribute {
  const { propertyId, clusterId, attributeId, isWritable, ...about } = renamed(record, camel)
  return {
    ...about,
    propertyId: String(propertyId ?? ''),
    clusterId: Number(clusterId),
    attributeId: Number(attributeId),
    isWritable: isWritable === true,
  }
}

/** What came of reading a node: devices, some of a kind that the hub doesn't know. */
export interface NodeOutcome {
  newDeviceIds?: string[]
  customDevices?: unknown[]
  /** How many were removed before. */
  previousDeviceCount?: number
}

/** Nodes answer slowly, those that sleep above all. */
const slow = { slow: true }

export const createNodeDevices = (integrationId: string, nodeId: string) =>
  apiSend<NodeOutcome | null>(
    'POST',
    apiPath`/integrations/${integrationId}/matter/nodes/${nodeId}/create-devices`,
    null,
    slow,
  )

export const interviewNode = (integrationId: string, nodeId: string) =>
  apiSend<NodeOutcome | null>(
    'POST',
    apiPath`/integrations/${integrationId}/matter/nodes/${nodeId}/interview`,
    null,
    slow,
  )

export const deleteNode = (integrationId: string, nodeId: string) =>
  apiDelete(apiPath`/integrations/${integrationId}/matter-nodes/${nodeId}`, slow)
