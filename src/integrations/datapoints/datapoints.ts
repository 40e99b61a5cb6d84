import { apiPath } from '@/core/apiPath'
import { isRecord, recordsOrEmpty } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'

/* Datapoints are the single values that the hub reads and writes through an integration. */

interface Datapoint {
  is_read_only?: boolean
  currentValue?: unknown
  last_updated?: string | null
}

export interface KnxDatapoint extends Datapoint {
  knx_address_id?: string
  addressName?: string
  groupAddress?: string
  dptType?: number | string | null
  dpt?: number | string | null
  dptFormat?: string
  description?: string
  read_on_start?: boolean
  /** The interval at which the hub reads the value again, in seconds. */
  cyclical_read?: number | null
}

export interface ModbusRegister extends Datapoint {
  modbus_register_id: string
  register_name?: string
  slave_address: number
  register_address: number
  data_format?: string
}

export interface BacnetObject extends Datapoint {
  bacnet_object_id: string
  object_name?: string
  device_instance: number
  object_instance: number
  object_type?: string
}

export interface CustomDatapoint extends Datapoint {
  custom_datapoint_id: string
  datapoint_name?: string
}

export interface MatterNodeTree {
  node_id: number | string
  vendor_id?: number
  product_id?: number
  available: boolean
  endpoints?: MatterEndpointTree[]
}
export interface MatterEndpointTree {
  endpoint_id: string
  endpoint_number: number
  cluster_ids?: number[]
  properties?: MatterPropertyValue[]
}
export interface MatterPropertyValue {
  propertyId: string
  propertyName?: string
  clusterId: number
  attributeId?: number
  currentValue?: unknown
  last_updated?: string | null
  is_writable?: boolean
}

export interface DatapointSet {
  knx: KnxDatapoint[]
  modbus: ModbusRegister[]
  bacnet: BacnetObject[]
  custom: CustomDatapoint[]
  matter: MatterNodeTree[]
}

export type DatapointType = Exclude<keyof DatapointSet, 'matter'>

/** A datapoint of any type. It also keeps the fields that only its type has. */
export interface DatapointRow extends Datapoint {
  id: string
  name: string
  type: DatapointType
  [field: string]: unknown
}

/** Loads the datapoints of an integration. Lists that the hub leaves out are empty. */
export async function readDatapoints(integrationId: string): Promise<DatapointSet> {
  const answer = await apiJson(apiPath`/integrations/${integrationId}/datapoints`)
  const { knx, modbus, bacnet, custom, matter } = isRecord(answer) ? answer : {}
  return {
    knx: recordsOrEmpty(knx),
    modbus: recordsOrEmpty(modbus),
    bacnet: recordsOrEmpty(bacnet),
    custom: recordsOrEmpty(custom),
    matter: recordsOrEmpty<MatterNodeTree>(matter).map((node) => ({
      ...node,
      endpoints: recordsOrEmpty<MatterEndpointTree>(node.endpoints).map((endpoint) => ({
        ...endpoint,
        properties: recordsOrEmpty(endpoint.properties),
      })),
    })),
  }
}

/** For each type, the names of the fields that hold a datapoint's id and its name. */
const idAndNameFields: [DatapointType, id: string, name: string][] = [
  ['knx', 'knx_address_id', 'addressName'],
  ['modbus', 'modbus_register_id', 'register_name'],
  ['bacnet', 'bacnet_object_id', 'object_name'],
  ['custom', 'custom_datapoint_id', 'datapoint_name'],
]

export const rowsOf = (set: DatapointSet): DatapointRow[] =>
  idAndNameFields.flatMap(([type, id, name]) =>
    set[type].map((point) => {
      const values = point as Record<string, unknown>
      return { ...point, id: String(values[id] ?? ''), name: String(values[name] ?? ''), type }
    }),
  )
