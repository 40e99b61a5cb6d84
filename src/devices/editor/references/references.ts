import type { Dpt } from '../deviceClasses'

/* What the reference inputs hold, and how it is sent: the link of a value to a datapoint. */

export interface KnxReferenceConfig {
  /** Empty while none is chosen. */
  groupAddress: string
  /** The main number of the datapoint type. */
  dpt: number
}

export interface MatterReferenceConfig {
  propertyId: string
  clusterId: number
  attributeId: number
}

export interface HaReferenceConfig {
  /** The hub's id of the entity's record. */
  haEntityId: string
  entityId: string
  domain: string
  friendlyName?: string
  /** Where the value is read from: `state`, or an attribute. */
  haField?: string
  haStateTrue?: string
  haStateFalse?: string
  haDomain?: string
  haService?: string
  haServiceOn?: string
  haServiceOff?: string
  haServiceParam?: string
}

export interface ZwaveReferenceConfig {
  zwaveValueId: string
  zwaveEndpointId: string
  propertyName?: string
  ccId?: number
  ccName?: string
  label?: string
  unit?: string
}

export interface ZigbeeReferenceConfig {
  zigbeeAttributeId: string
  zigbeeEndpointId: string
  attributeName?: string
  clusterId?: number
  clusterName?: string
}

export type ReferenceConfig =
  | KnxReferenceConfig
  | MatterReferenceConfig
  | HaReferenceConfig
  | ZwaveReferenceConfig
  | ZigbeeReferenceConfig

/** The links of a device's values, by `referenceKey` or by the value's own key. */
export type ReferenceMap<T extends ReferenceConfig> = Record<string, T>

/** The place of the link that belongs to the n-th of a value's own mappings, counted from 0. */
export const referenceKey = (valueKey: string, position: number) => `${valueKey}__${position}`

/** How the hub turns what it reads into the value. */
export interface TransformerConfig {
  scaleFactor?: number
  valueOffset?: number
  haStateTrue?: string
  haStateFalse?: string
  enumMappings?: EnumMapping[]
}

export interface EnumMapping {
  sourceValue: string
  localValue: string
}

/** A link as the hub takes it. */
export type ValueReference = {
  propertyType: 'knx' | 'matter' | 'homeassistant' | 'zwave' | 'zigbee'
  transformerConfig?: object
} & Record<string, unknown>

/** The main number of a datapoint type; of a list the first counts, and without one it is 1. */
export function dptMainNumber(dpt: Dpt | Dpt[] | null | undefined): number {
  const first = Array.isArray(dpt) ? dpt[0] : dpt
  if (typeof first === 'number') return first
  return Number(/\d+/.exec(first ?? '')?.[0] ?? 1)
}

const withTransformer = (transformer: TransformerConfig) =>
  Object.keys(transformer).length > 0 ? { transformerConfig: { ...transformer } } : {}

/** Tells the kind of link by what it holds; null where there is none. */
export function toValueReference(
  config: ReferenceConfig | null | undefined,
  transformer: TransformerConfig = {},
): ValueReference | null {
  if (!config) return null
  if ('haEntityId' in config && config.haEntityId) {
    const { haEntityId, entityId } = config
    return {
      propertyType: 'homeassistant',
      haEntityId,
      entityId,
      transformerConfig: {
        entityId,
        domain: config.domain || config.haDomain,
        haField: config.haField,
        haStateTrue: config.haStateTrue,
        haStateFalse: config.haStateFalse,
        haDomain: config.haDomain || config.domain,
        haService: config.haService,
        haServiceOn: config.haServiceOn,
        haServiceOff: config.haServiceOff,
        haServiceParam: config.haServiceParam,
        ...transformer,
      },
    }
  }
  if ('groupAddress' in config) {
    const { groupAddress, dpt } = config
    return { propertyType: 'knx', groupAddress, dpt, ...withTransformer(transformer) }
  }
  if ('zwaveValueId' in config && config.zwaveValueId) {
    const { zwaveValueId, zwaveEndpointId } = config
    return {
      propertyType: 'zwave',
      zwaveValueId,
      zwaveEndpointId,
      ...withTransformer(transformer),
    }
  }
  if ('zigbeeAttributeId' in config && config.zigbeeAttributeId) {
    const { zigbeeAttributeId, zigbeeEndpointId } = config
    return {
      propertyType: 'zigbee',
      zigbeeAttributeId,
      zigbeeEndpointId,
      ...withTransformer(transformer),
    }
  }
  if ('propertyId' in config) {
    const { propertyId, clusterId, attributeId } = config
    return {
      propertyType: 'matter',
      propertyId,
      clusterId,
      attributeId,
      ...withTransformer(transformer),
    }
  }
  return null
}
