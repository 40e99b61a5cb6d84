import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import { listFromResponse } from '../radio/listFromResponse'

/* Requests to the hub's Z-Wave controller. */

export interface ZWaveNode {
  id: number
  /** "alive", "dead", "sleep", or another word. */
  status?: string
  productLabel?: string
  productDescription?: string
  manufacturerName?: string
  firmwareVersion?: string
  isListening?: boolean
  /** "Complete" once the hub has read everything about the node. */
  interviewStage?: string
  basicDeviceClass?: string
  highestSecurityClass?: string
}

export interface ZWaveProgressEvent {
  integrationId: string
  nodeId?: number
  stage?: string
  message?: string
  dsk?: string
}

export interface ZWaveDiagnostics {
  homeId?: string | number
  ownNodeId?: number
  sdkVersion?: string
  firmwareVersion?: string
  nodeCount?: number
}

/** A device of the home that was created for a node. */
export interface ZWaveDevice {
  id: string
  deviceName?: string
  deviceClassId?: string
  zwaveNodeId?: number
  room?: { roomName?: string } | null
  available?: boolean
}

export const progressText = ({ stage, message }: ZWaveProgressEvent) =>
  `[${stage ?? ''}] ${message ?? ''}`

export const readNodes = async (id: string) =>
  listFromResponse<ZWaveNode>(
    await apiJson(apiPath`/integrations/${id}/zwave-nodes`),
    'nodes',
    'id',
    {
      status: '',
    },
  )

export const readDevices = async (id: string) =>
  listFromResponse<ZWaveDevice>(
    await apiJson(apiPath`/devices?integrationId=${id}`),
    'devices',
    'id',
  )

export async function readNeighbors(id: string, nodeId: number): Promise<unknown[]> {
  const answer = await apiJson(apiPath`/integrations/${id}/zwave-nodes/${nodeId}/neighbors`)
  return isRecord(answer) && Array.isArray(answer.neighbors) ? answer.neighbors : []
}

export async function readPorts(id: string): Promise<string[]> {
  const answer = await apiJson(apiPath`/integrations/${id}/zwave/ports`)
  const ports = isRecord(answer) && Array.isArray(answer.ports) ? answer.ports : []
  return ports.filter((port) => typeof port === 'string')
}

export type ControllerCommand =
  | 'include'
  | 'stop-inclusion'
  | 'exclude'
  | 'stop-exclusion'
  | 's2-grant'
  | 's2-verify-dsk'
  | 'heal-network'
  | 'stop-heal-network'

/**
 * Sends a command to the controller. Only the commands that stop something have a timeout, because
 * a hub may respond to the others at the end, when the device has joined.
 */
export const commandController = (id: string, command: ControllerCommand, record?: object) =>
  apiSend('POST', apiPath`/integrations/${id}/zwave/${command}`, record, {
    slow: !command.startsWith('stop-'),
  })

export const commandNode = (
  id: string,
  nodeId: number,
  command: 'interview' | 'create-devices' | 'heal',
) =>
  apiSend('POST', apiPath`/integrations/${id}/zwave/nodes/${nodeId}/${command}`, null, {
    slow: true,
  })

export const removeNode = (id: string, nodeId: number) =>
  apiDelete(apiPath`/integrations/${id}/zwave-nodes/${nodeId}`, { slow: true })
