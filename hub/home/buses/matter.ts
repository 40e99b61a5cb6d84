import type { MatterProperty } from '@/devices/editor/references/matterNodes'
import { mappingsOf } from '../deviceClasses'
import type { SentDevice } from '../home'
import { setLink } from './links'

type Property = Omit<MatterProperty, 'nodeLabel' | 'endpointId' | 'endpointNumber'>

export interface MatterNode {
  nodeId: string
  nodeLabel: string
  endpoints: { endpointId: string; endpointNumber: number; properties: Property[] }[]
}

const clusterNames: Record<number, string> = {
  6: 'On/Off',
  8: 'Level Control',
  40: 'Basic Information',
  258: 'Window Covering',
  513: 'Thermostat',
  768: 'Color Control',
  1026: 'Temperature Measurement',
  1029: 'Relative Humidity Measurement',
  1030: 'Occupancy Sensing',
}
/** Where makers put what the standard has no place for. */
const OWN_CLUSTER = 0xfff1fc00

/** Every device is a node: what it is stands at endpoint 0, what it does at endpoint 1. */
export const commission = (devices: SentDevice[]): MatterNode[] =>
  devices.map((device, index) => {
    const endpointId = `${device.id}/1`
    device.endpoint = {
      endpointType: 'matter',
      endpointLabel: device.deviceName,
      available: true,
      protocolEndpointId: endpointId,
    }
    return {
      nodeId: String(index + 1),
      nodeLabel: device.deviceName,
      endpoints: [
        {
          endpointId: `${device.id}/0`,
          endpointNumber: 0,
          properties: ['Vendor Name', 'Product Name', 'Serial Number'].map((propertyName, at) => ({
            propertyId: `${device.id}/information/${at}`,
            clusterId: 40,
            clusterName: clusterNames[40],
            attributeId: 2 * at + 1,
            attributeName: propertyName.replace(' ', ''),
            propertyName,
            dataType: 'string',
            isWritable: false,
          })),
        },
        { endpointId, endpointNumber: 1, properties: propertiesOf(device) },
      ],
    }
  })

function propertiesOf(device: SentDevice): Property[] {
  return device.values.flatMap((value, index) => {
    const mappings = mappingsOf(value)
    const { matterClusterId = OWN_CLUSTER, matterAttributeId = index } = mappings[0] ?? {}
    const property = {
      propertyId: `${device.id}/${value.valueKey}`,
      clusterId: matterClusterId,
      attributeId: matterAttributeId,
    }
    for (const { referenceType } of mappings) {
      if (referenceType === 'attribute') continue
      setLink(value, referenceType, { propertyType: 'matter', ...property })
    }
    return {
      ...property,
      clusterName: clusterNames[matterClusterId] ?? 'Manufacturer Specific',
      attributeName: value.valueKey,
      propertyName: value.name,
      dataType: value.valueType,
      isWritable: value.modeSettable !== false,
    }
  })
}
