import type { Dpt } from '../deviceClasses'

/*
 * The link of a value to a datapoint: first as the inputs edit it (`…ReferenceConfig`), then as it
 * is sent to the hub (`ValueReference`).
 */

export interface KnxReferenceConfig {
  /** Empty if no address is chosen. */
  groupAddress: string
  /** The main number of the datapoint type, such as 9 for 9.001. */
  dpt: number
}

export interface MatterReferenceConfig {
  propertyId: string
  clusterId: number
  attributeId: number
}

export interface HaReferenceConfig {
  /** The id of the entity's record in the hub. `entityId` is its name in Home Assistant. */
  haEntityId: string
  entityId: string
  domain: string
  friendlyName?: string
  /** What the value is read from: `state`, or the name of an attribute. */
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

/** The links of a device's values. The keys are explained in `referenceMaps.ts`. */
export type ReferenceMap<T extends ReferenceConfig> = Record<string, T>

/**
 * Returns the key of an edited link, such as `brightness__0`. `position` is the index of the link's
 * mapping among the mappings of the value.
 */
export const referenceKey = (valueKey: string, position: number) => `${valueKey}__${position}`

/** How the hub converts what it reads from a datapoint into the value. */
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

/** A link as the hub expects it. */
export type ValueReference = {
  propertyType: 'knx' | 'matter' | 'homeassistant' | 'zwave' | 'zigbee'
  transformerConfig?: object
} & Record<string, unknown>

/**
 * Returns the main number of a datapoint type, or of the first type in a list. Returns 1 if there
 * is no type.
 */
export function dptMainNumber(dpt: Dpt | Dpt[] | null | undefined): number {
  const first = Array.isArray(dpt) ? dpt[0] : dpt
  if (typeof first === 'number') return first
  return Number(/\d+/.exec(first ?? '')?.[0] ?? 1)
}

const withTransformer = (transformer: TransformerConfig) =>
  Object.keys(transformer).length > 0 ? { transformerConfig: { ...transformer } } : {}

/**
 * Converts a link from an input to what the hub expects. The kind of link is recognised by its
 * fields.
 */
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
