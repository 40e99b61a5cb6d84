/*
 * Sends the Zigbee requests of an integration and brings the hub's list answers into one shape.
 * The list readers come from one factory, which accepts a bare list or one wrapped in an object.
 * Nodes are then completed level by level, so that code which walks through endpoints, clusters
 * and attributes finds a list at each level. Nothing is stored here: after a command, callers have
 * to read the lists again to see its effect.
 */
import { apiPath } from '@/core/apiPath'
import { recordsOrEmpty } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import { listFromResponse } from '../radio/listFromResponse'

/* Requests to the hub's Zigbee coordinator. */

export interface ZigbeeAttribute {
  id: string
  attributeId: number
  attributeName: string
  dataType: string
  currentValue?: unknown
}

export interface ZigbeeCluster {
  id: string
  clusterId: number
  clusterName: string
  direction: string
  attributes?: ZigbeeAttribute[]
}

export interface ZigbeeEndpoint {
  id: string
  endpointNumber: number
  profileId?: number
  clusters?: ZigbeeCluster[]
}

export interface ZigbeeNode {
  ieeeAddress: string
  manufacturerName?: string
  modelId?: string
  deviceType?: string
  powerSource?: string
  linkQuality?: number
  /** A date as text, or a timestamp in milliseconds. */
  lastSeen?: string | number
  available?: boolean
  interviewCompleted?: boolean
  /**
   * Optional in the hub's answer, but `readNodes` always fills it in, along with the lists nested
   * in it.
   */
  endpoints?: ZigbeeEndpoint[]
}

export interface ZigbeeGroup {
  id: string
  /** The group's number on the network. */
  groupId: number
  groupName: string
  members?: unknown[]
}

export interface ZigbeeAdapter {
  path: string
  /** True if the hub recognises this as a Zigbee adapter. */
  identified?: boolean
  description?: string
  vendorId?: string
  productId?: string
}

/** A device of the home that was created for a node. */
export interface ZigbeeDevice {
  id: string
  deviceName?: string
  deviceClass?: string
  available?: boolean
}

/**
 * The first call fixes the path, the wrapper's name and the key field; the function it returns
 * takes the integration id. `path` is appended outside the tagged template, so the slash in
 * 'zigbee/groups' reaches the URL as written.
 */
const listReader =
  <T extends object>(path: string, name: string, key: string & keyof T) =>
  async (id: string) =>
    listFromResponse<T>(await apiJson(`${apiPath`/integrations/${id}`}/${path}`), name, key)

const readRawNodes = listReader<ZigbeeNode>('zigbee-nodes', 'nodes', 'ieeeAddress')
/**
 * `completeNode` is declared further down. That works because it is looked up only when this
 * function is called, after the module has loaded.
 */
export const readNodes = async (id: string) => (await readRawNodes(id)).map(completeNode)
/**
 * Keyed by `groupId`, the number that `deleteGroup` and `addMember` put into their paths, and not
 * by `id`.
 */
export const readGroups = listReader<ZigbeeGroup>('zigbee/groups', 'groups', 'groupId')
export const readDevices = listReader<ZigbeeDevice>('devices', 'devices', 'id')
export const readAdapters = listReader<ZigbeeAdapter>('zigbee/adapters', 'adapters', 'path')

/**
 * Copies each level instead of changing the answer. The spread has to come first, so that the
 * checked list replaces the raw field of the same name.
 */
const completeNode = (node: ZigbeeNode): ZigbeeNode => ({
  ...node,
  endpoints: recordsOrEmpty<ZigbeeEndpoint>(node.endpoints).map((endpoint) => ({
    ...endpoint,
    clusters: recordsOrEmpty<ZigbeeCluster>(endpoint.clusters).map((cluster) => ({
      ...cluster,
      attributes: recordsOrEmpty(cluster.attributes),
    })),
  })),
})

export const readDiagnostics = (id: string) =>
  apiJson(apiPath`/integrations/${id}/zigbee/diagnostics`)

/**
 * How long a network stays open, in seconds. This is the longest possible time, because 255 would
 * keep it open forever.
 */
export const JOIN_SECONDS = 254

/**
 * Sends the same constant that `usePermitJoin` counts down from, so the time shown matches the
 * time requested.
 */
export const permitJoin = (id: string) =>
  apiSend('POST', apiPath`/integrations/${id}/zigbee/permit-join`, { duration: JOIN_SECONDS })
export const stopPermitJoin = (id: string) =>
  apiSend('POST', apiPath`/integrations/${id}/zigbee/stop-permit-join`)

export const commandNode = (id: string, ieee: string, command: 'interview' | 'create-devices') =>
  apiSend('POST', apiPath`/integrations/${id}/zigbee-nodes/${ieee}/${command}`, null, {
    slow: true,
  })
export const removeNode = (id: string, ieee: string) =>
  apiDelete(apiPath`/integrations/${id}/zigbee-nodes/${ieee}`, { slow: true })

export const createGroup = (id: string, name: string) =>
  apiSend('POST', apiPath`/integrations/${id}/zigbee/groups`, { name })
export const deleteGroup = (id: string, groupId: number) =>
  apiDelete(apiPath`/integrations/${id}/zigbee/groups/${groupId}`)
export const addMember = (id: string, groupId: number, ieee: string, endpointNumber: number) =>
  apiSend('POST', apiPath`/integrations/${id}/zigbee/groups/${groupId}/members`, {
    ieee,
    endpointNumber,
  })

/**
 * `||` also replaces an empty manufacturer, which `??` would keep. Without a model, `trim` removes
 * the space left at the end, giving "Unknown".
 */
export const nameOf = ({ manufacturerName, modelId }: ZigbeeNode) =>
  `${manufacturerName || 'Unknown'} ${modelId ?? ''}`.trim()

/**
 * Pads to at least four digits: 6 becomes 0x0006, and 64513 becomes 0xfc01. A missing id looks the
 * same as 0, namely 0x0000.
 */
export const hexId = (id?: number | null) => `0x${(id ?? 0).toString(16).padStart(4, '0')}`

/** As JSON, so that the text "1" and the number 1 can be told apart. */
export const valueText = (value: unknown) =>
  value === null || value === undefined ? '—' : JSON.stringify(value)
