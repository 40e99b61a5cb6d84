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
