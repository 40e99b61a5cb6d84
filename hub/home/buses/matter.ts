/*
 * Builds a Matter node for a device and links the values of the device to the attributes of that
 * node. It changes the devices it gets: they receive an `endpoint`, and `setLink` writes the links
 * into their values. The attributes of endpoint 1 read from the same value objects later on, so
 * those objects must be updated in place; a replaced object would leave the node showing the old
 * one. Ids of nodes and products come from the position in the device list, so a different order
 * gives different ids.
 */
import type {
  MatterAttribute,
  MatterEndpoint,
  MatterNode,
} from '@/integrations/matter/nodes/matterNodes'
import { mappingsOf } from '../deviceClasses'
import type { SentDevice } from '../home'
import { setLink } from './links'

const clusterNames: Record<number, string> = {
  6: 'On/Off',
  8: 'Level Control',
  29: 'Descriptor',
  40: 'Basic Information',
  51: 'General Diagnostics',
  258: 'Window Covering',
  513: 'Thermostat',
  768: 'Color Control',
  1026: 'Temperature Measurement',
  1029: 'Relative Humidity Measurement',
  1030: 'Occupancy Sensing',
}
/** The manufacturer-specific cluster, for values that the Matter standard doesn't define. */
const MANUFACTURER_CLUSTER = 0xfff1fc00
/** A BigInt, because node ids exceed the safe integers of JavaScript. */
const FIRST_NODE = 0x5f3a_91c2_0000_0000n

const manufacturers = ['Lindgrove', 'Fernhall', 'Quiet Oak']

const typeIds: Record<string, number> = {
  switch: 266,
  climate: 113,
  thermostat: 769,
  sensor: 770,
  binary_sensor: 21,
}

/**
 * A light gets the id of its richest feature, so the order of the checks matters: one with both
 * `color` and `color_temp` is 269, one with only `brightness` is 257. Other types that aren't in
 * `typeIds`, such as `cover`, give undefined.
 */
function deviceTypeIdOf({ deviceType, values }: SentDevice): number | undefined {
  const has = (key: string) => values.some(({ valueKey }) => valueKey === key)
  if (deviceType !== 'light') return typeIds[deviceType ?? '']
  if (has('color')) return 269
  return has('color_temp') ? 268 : has('brightness') ? 257 : 256
}

/**
 * Turns `binary_sensor` into `Binary Sensor`; a missing type gives an empty text.
 */
const typeName = ({ deviceType }: SentDevice) =>
  (deviceType ?? '').replace(
    /(^|_)([a-z])/g,
    (_, gap: string, letter: string) => (gap && ' ') + letter.toUpperCase(),
  )

export const createMatterNodes = (devices: SentDevice[]): MatterNode[] => devices.map(nodeOf)

/**
 * Creates the Matter node of a device. Endpoint 0 describes the node, endpoint 1 has the values of
 * the device.
 */
export function nodeOf(device: SentDevice, index: number): MatterNode {
  const endpointId = `${device.id}/1`
  // Has the same id as endpoint 1 below, which ties the device to the endpoint with its values.
  device.endpoint = {
    endpointType: 'matter',
    endpointLabel: device.deviceName,
    available: true,
    protocolEndpointId: endpointId,
  }
  // The name and the vendor id use the same index, so they stay in step: device 4 gets `Fernhall`,
  // vendor 0xfff2 and a product name ending in `M6`.
  const manufacturerIndex = index % manufacturers.length
  const productFields = {
    vendor_name: manufacturers[manufacturerIndex]!,
    product_name: `${typeName(device)} M${index + 2}`,
  }
  return {
    node_id: String(FIRST_NODE + BigInt(index + 1)),
    nodeLabel: device.deviceName,
    vendorId: 0xfff1 + manufacturerIndex,
    productId: 0x8000 + index,
    available: true,
    commissionedAt: device.createdAt,
    metadata: {
      ...productFields,
      interview_status: 'complete',
      endpoints_interviewed: 2,
      total_endpoints: 2,
    },
    endpoints: [
      endpoint(`${device.id}/0`, 0, 'Root Node', 22, infoAttributes(device, productFields)),
      endpoint(endpointId, 1, typeName(device), deviceTypeIdOf(device), propertiesOf(device)),
    ],
  }
}

function endpoint(
  endpointId: string,
  endpointNumber: number,
  deviceType: string,
  device_type_id: number | undefined,
  properties: MatterAttribute[],
): MatterEndpoint {
  // Several properties can share a cluster, so the ids are reduced to one of each, in order of
  // first appearance. Clusters without a known name, such as the manufacturer's, stay in
  // `clusterIds` but are left out of `clusters`.
  const clusterIds = [...new Set(properties.map(({ clusterId }) => clusterId))]
  return {
    endpointId,
    endpointNumber,
    deviceType,
    metadata: { device_type_id },
    clusterIds,
    clusters: Object.fromEntries(
      clusterIds.flatMap((id) => (clusterNames[id] ? [[id, { name: clusterNames[id] }]] : [])),
    ),
    properties,
  }
}

function infoAttributes(
  { id, createdAt }: SentDevice,
  { vendor_name, product_name }: { vendor_name: string; product_name: string },
): MatterAttribute[] {
  // The columns are cluster id, attribute id, name, data type and value. The position of a row
  // becomes part of its `propertyId`, so inserting a row changes the ids of those after it.
  const attributes = [
    [40, 1, 'Vendor Name', 'string', vendor_name],
    [40, 3, 'Product Name', 'string', product_name],
    [40, 15, 'Serial Number', 'string', `LH-${id.length}${id.charCodeAt(0)}-0417`],
    [29, 0, 'Device Type List', 'list', [{ deviceType: 22, revision: 1 }]],
    [29, 3, 'Parts List', 'list', [1]],
    [51, 2, 'Up Time', 'uint64', 1_209_600],
    [51, 8, 'Test Event Triggers Enabled', 'bool', false],
  ] as const
  return attributes.map(([clusterId, attributeId, propertyName, dataType, currentValue], at) => ({
    propertyId: `${id}/information/${at}`,
    clusterId,
    clusterName: clusterNames[clusterId],
    attributeId,
    attributeName: propertyName.replaceAll(' ', ''),
    propertyName,
    dataType,
    isWritable: false,
    currentValue,
    lastUpdated: createdAt,
  }))
}

function propertiesOf(device: SentDevice): MatterAttribute[] {
  return device.values.flatMap((value, index) => {
    const mappings = mappingsOf(value)
    // Only the first mapping decides the cluster and attribute. Without one, the value goes to the
    // manufacturer's cluster with its position as attribute id, so the third value of a device
    // gets attribute 2.
    const { matterClusterId = MANUFACTURER_CLUSTER, matterAttributeId = index } = mappings[0] ?? {}
    const property = {
      propertyId: `${device.id}/${value.valueKey}`,
      clusterId: matterClusterId,
      attributeId: matterAttributeId,
    }
    // Control and status links point to the same property, as a Matter attribute is read and
    // written under one id.
    for (const { referenceType } of mappings) {
      if (referenceType === 'attribute') continue
      setLink(value, referenceType, { propertyType: 'matter', ...property })
    }
    // Copying this object with a spread would read the getters once and freeze their results.
    return {
      ...property,
      clusterName: clusterNames[matterClusterId] ?? 'Manufacturer Specific',
      attributeName: value.valueKey,
      propertyName: value.name,
      dataType: value.valueType,
      isWritable: value.modeSettable !== false,
      // A getter, so that the node always shows the current value of the device.
      get currentValue() {
        return value.currentValue
      },
      get lastUpdated() {
        return value.lastUpdated
      },
    }
  })
}
