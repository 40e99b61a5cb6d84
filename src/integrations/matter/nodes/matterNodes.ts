import { markRaw } from 'vue'
import { apiPath } from '@/core/apiPath'
import { hubList, withDefaults } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'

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
  attributeName?: string
  dataType?: string
  currentValue?: unknown
  lastUpdated?: string
  isWritable?: boolean
}

const blankEndpoint = { endpointId: '', clusterIds: [], properties: [] }

export async function readMatterNodes(integrationId: string): Promise<MatterNode[]> {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/matter-nodes`)
  const nodes = Array.isArray(answer)
    ? hubList<MatterNode>(answer, 'node_id', { node_id: '', endpoints: [] })
    : []
  // All that a network knows of itself: far too much to watch.
  return markRaw(
    nodes.map((node) => ({
      ...node,
      endpoints: node.endpoints.map((endpoint) => withDefaults(endpoint, blankEndpoint)),
    })),
  )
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
  apiSend('DELETE', apiPath`/integrations/${integrationId}/matter-nodes/${nodeId}`, null, slow)
