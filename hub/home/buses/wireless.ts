/*
 * Builds the datapoint lists for Z-Wave and Zigbee and links the device values to them as it goes.
 * Z-Wave values form a flat list with a command class for each entry, while Zigbee attributes are
 * grouped into clusters. The ids that go into the links are the same ones that the returned
 * datapoints carry, so both must be built from the same text.
 */
import type { DatapointSet } from '@/devices/editor/references/datapoints'
import type { ValueReference } from '@/devices/editor/references/references'
import type { SentDevice, SentValue } from '../home'
import { setLink } from './links'

/* The datapoints of Z-Wave and Zigbee devices. */

function linkBoth(value: SentValue, link: ValueReference) {
  // Both directions use one id. Only an explicit false makes a value read-only; a missing
  // `modeSettable` counts as settable, here and in `isWritable` below.
  setLink(value, 'status', link)
  if (value.modeSettable !== false) setLink(value, 'control', link)
}

/**
 * The checks by key must come first, because a numeric `battery` would otherwise be taken for a
 * Multilevel Sensor or Switch.
 */
function commandClass({ valueKey, valueType, modeSettable }: SentValue): [number, string] {
  if (valueKey === 'battery') return [128, 'Battery']
  if (valueKey === 'unlock') return [98, 'Door Lock']
  if (valueType === 'boolean') {
    return modeSettable === false ? [113, 'Notification'] : [37, 'Binary Switch']
  }
  if (valueType === 'number') {
    return modeSettable === false ? [49, 'Multilevel Sensor'] : [38, 'Multilevel Switch']
  }
  return [112, 'Configuration']
}

/** Node ids begin with 2, because the controller itself is node 1. */
export function createZwaveDatapoints(devices: SentDevice[], firstNode = 2): DatapointSet['zwave'] {
  const endpoints = devices.map(({ id, deviceName }, index) => ({
    id: `zwave-${id}`,
    nodeId: firstNode + index,
    endpointIndex: 0,
    label: deviceName,
  }))
  const values = devices.flatMap((device) => {
    const endpointId = `zwave-${device.id}`
    const valueDatapoints = device.values.map((value) => {
      const [ccId, ccName] = commandClass(value)
      const id = `${endpointId}-${ccId}-${value.valueKey}`
      linkBoth(value, { propertyType: 'zwave', zwaveValueId: id, zwaveEndpointId: endpointId })
      return {
        id,
        endpointId,
        ccId,
        ccName,
        propertyName: value.valueKey,
        label: value.name,
        unit: value.unit ?? undefined,
        dataType: value.valueType ?? 'any',
        isWritable: value.modeSettable !== false,
      }
    })
    // Added to all the devices besides their own values. No device value is linked to it.
    const basicDatapoint = {
      id: `${endpointId}-32-currentValue`,
      endpointId,
      ccId: 32,
      ccName: 'Basic',
      propertyName: 'currentValue',
      dataType: 'number',
      isWritable: false,
    }
    return [...valueDatapoints, basicDatapoint]
  })
  return { endpoints, values }
}

/**
 * `color` and `color_temp` share cluster 768, so a lamp with both gets one cluster with two
 * attributes.
 */
const clusters: Record<string, [number, string]> = {
  on_off: [6, 'On/Off'],
  brightness: [8, 'Level Control'],
  color_temp: [768, 'Color Control'],
  color: [768, 'Color Control'],
  temperature: [1026, 'Temperature Measurement'],
  humidity: [1029, 'Relative Humidity'],
  occupancy: [1030, 'Occupancy Sensing'],
  active_power: [2820, 'Electrical Measurement'],
  energy: [1794, 'Metering'],
  battery: [1, 'Power Configuration'],
}

export function createZigbeeDatapoints(
  devices: SentDevice[],
  firstIndex = 0,
): DatapointSet['zigbee'] {
  // The last four hex digits grow by 37 per device: index 0 ends in `1a20`, index 1 in `1a45`. The
  // address keeps its 16 digits up to index 1590. When devices are created in batches,
  // `firstIndex` must continue the count to avoid duplicates.
  const nodes = devices.map(({ id, deviceName }, index) => ({
    ieeeAddress: `0x00158d00045f${(0x1a20 + 37 * (firstIndex + index)).toString(16)}`,
    label: deviceName,
    endpoints: [{ id: `zigbee-${id}-1`, endpointNumber: 1 }],
  }))
  const allClusters = devices.flatMap((device) => {
    const endpointId = `zigbee-${device.id}-1`
    // Starts empty for each device, so devices never share a cluster object. The map also keeps
    // the clusters in the order in which the values first need them.
    const clustersById = new Map<number, DatapointSet['zigbee']['clusters'][number]>()
    for (const value of device.values) {
      const [clusterId, clusterName] = clusters[value.valueKey] ?? [64512, 'Manufacturer Specific']
      const id = `${endpointId}-${clusterId}`
      const cluster = clustersById.get(clusterId) ?? {
        id,
        endpointId,
        clusterId,
        clusterName,
        attributes: [],
      }
      // Stores a new cluster before its first attribute is added; for a known one, this puts back
      // the same object and changes nothing.
      clustersById.set(clusterId, cluster)
      const attribute = {
        id: `${id}-${value.valueKey}`,
        attributeName: value.valueKey,
        dataType: value.valueType ?? 'any',
        isWritable: value.modeSettable !== false,
      }
      cluster.attributes.push(attribute)
      linkBoth(value, {
        propertyType: 'zigbee',
        zigbeeAttributeId: attribute.id,
        zigbeeEndpointId: endpointId,
      })
    }
    return [...clustersById.values()]
  })
  return { nodes, clusters: allClusters }
}
