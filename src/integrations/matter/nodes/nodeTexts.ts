/*
 * Turns the raw fields of nodes, endpoints and attributes into texts for the user. The functions
 * keep no state and change nothing. They prefer a name from the hub or from the table of device
 * types, and otherwise build a text from the number, so an unknown id stays recognisable.
 */
import type { MatterAttribute, MatterEndpoint, MatterNode } from './matterNodes'

/**
 * The keys are decimal, while the fallback for an unknown type shows the id in hexadecimal.
 * Different ids can share a name, such as 258 and 268.
 */
const matterDeviceTypeNames = new Map([
  [2, 'Power Source'],
  [14, 'Bridged Node'],
  [19, 'Aggregator'],
  [21, 'Contact Sensor'],
  [22, 'Root Node'],
  [113, 'Room Air Conditioner'],
  [256, 'On/Off Light'],
  [257, 'Dimmable Light'],
  [258, 'Color Temperature Light'],
  [259, 'Extended Color Light'],
  [262, 'Light Sensor'],
  [263, 'Occupancy Sensor'],
  [266, 'On/Off Plug-in Unit'],
  [268, 'Color Temperature Light'],
  [269, 'Extended Color Light'],
  [514, 'Pump'],
  [769, 'Thermostat'],
  [770, 'Temperature Sensor'],
  [775, 'Humidity Sensor'],
  [1293, 'Air Quality Sensor'],
])

/** Returns "0x1A". `digits` is the minimum number of digits, filled up with zeros. */
export const hex = (number: number, digits = 0) =>
  `0x${number.toString(16).toUpperCase().padStart(digits, '0')}`

/**
 * Only a count of 1 is singular, so 0 gives "0 nodes" for the thing "node".
 */
export const countLabel = (count: number, thing: string) =>
  `${count} ${thing}${count === 1 ? '' : 's'}`

export const matterDeviceTypeLabel = (id: number) =>
  matterDeviceTypeNames.get(id) ?? `Device Type ${hex(id)}`

export function nodeDisplayName({ node_id, nodeLabel, metadata }: MatterNode): string {
  const product = [metadata?.vendor_name, metadata?.product_name].filter(Boolean).join(' ')
  // Empty parts are left out with their separator. Without a label or product, the last four
  // digits of the id have to do, or the whole id if it is shorter.
  return [nodeLabel, product].filter(Boolean).join(' | ') || `Node ${node_id.slice(-4)}`
}

/**
 * The root's type is checked before the endpoints are counted. Otherwise a bridge with two more
 * endpoints would be called "Multi-Endpoint Device".
 */
export function nodeTypeLabel({ endpoints }: MatterNode): string {
  const root = endpoints.find(({ endpointNumber }) => endpointNumber === 0)
  if (root?.metadata?.device_type_id === 19) return 'Bridge (Aggregator)'
  if (root?.metadata?.device_type_id === 14) return 'Bridged Node'
  const others = endpoints.filter(({ endpointNumber }) => endpointNumber > 0).length
  if (others === 0) return 'Root Node Only'
  return others === 1 ? 'End Device' : 'Multi-Endpoint Device'
}

/**
 * `== null` matches null and undefined but not 0, so a type id of 0 is still shown as a number.
 * `deviceType` is used only without an id.
 */
export const endpointTypeLabel = ({ metadata, deviceType }: MatterEndpoint) =>
  metadata?.device_type_id == null
    ? deviceType || 'Unknown'
    : matterDeviceTypeLabel(metadata.device_type_id)

/**
 * Id 6 without a name gives "Cluster 6 (0x6)". An empty name counts as missing.
 */
export const clusterName = ({ clusters }: MatterEndpoint, id: number) =>
  clusters?.[id]?.name || `Cluster ${id} (${hex(id)})`

export const attributeLabel = ({ attributeName, attributeId }: MatterAttribute) =>
  attributeName || `Attribute ${attributeId} (${hex(attributeId)})`

export function attributeValue(value: unknown): string {
  // Has to come before the check for objects, because `typeof null` is "object" and the text would
  // be "null".
  if (value === null || value === undefined) return '-'
  if (typeof value === 'boolean') return value ? 'ON' : 'OFF'
  if (typeof value === 'number') return value.toFixed(2)
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Returns "Just now", "5m ago" or "3h ago", and after a day the date and time. */
export function formatRelativeTime(time: string | undefined): string {
  // A missing time becomes an invalid date, and the minutes become NaN. NaN fails each `<`
  // comparison, so without the check below it would reach the date format.
  const date = new Date(time ?? '')
  const minutes = Math.floor((Date.now() - date.getTime()) / 60_000)
  if (Number.isNaN(minutes)) return '-'
  // Includes times in the future, whose minutes are negative, for example if the clocks differ.
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}h ago`
  const clock = date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
  return `${date.toLocaleDateString()} ${clock}`
}
