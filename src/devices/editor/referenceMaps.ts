import { isRecord } from '@/core/parseRecords'
import type { DeviceValue } from '../model/types'
import type { Dpt, IntegrationMapping } from './deviceClasses'
import {
  dptMainNumber,
  referenceKey,
  toValueReference,
  type KnxReferenceConfig,
  type MatterReferenceConfig,
  type ReferenceMap,
} from './references/references'

/*
 * The links between a device's values and datapoints, while the user edits them. In each map, the
 * stored link of a value has the value's key, such as `brightness`. Edited links have the keys
 * `brightness__0`, `brightness__1` and so on, one for each mapping of the value. An edited link
 * takes precedence over the stored link.
 */

export interface ReferenceMaps {
  controlKnx: ReferenceMap<KnxReferenceConfig>
  statusKnx: ReferenceMap<KnxReferenceConfig>
  controlMatter: ReferenceMap<MatterReferenceConfig>
  statusMatter: ReferenceMap<MatterReferenceConfig>
}

/** The integrations for which the device editor's list of values has inputs for links. */
export type Bus = 'knx' | 'matter'
export type LinkSide = 'control' | 'status'
export type BusReferenceConfig = KnxReferenceConfig | MatterReferenceConfig

const mapNamesByBus = {
  knx: { control: 'controlKnx', status: 'statusKnx' },
  matter: { control: 'controlMatter', status: 'statusMatter' },
} as const
const mapNames = [...Object.values(mapNamesByBus.knx), ...Object.values(mapNamesByBus.matter)]

export function busOf(integrationType: string): Bus | null {
  if (integrationType.includes('knx')) return 'knx'
  return integrationType.includes('matter') ? 'matter' : null
}

export const emptyReferences = (): ReferenceMaps => ({
  controlKnx: {},
  statusKnx: {},
  controlMatter: {},
  statusMatter: {},
})

const mapOf = (maps: ReferenceMaps, bus: Bus, side: LinkSide): ReferenceMap<BusReferenceConfig> =>
  maps[mapNamesByBus[bus][side]]

export const isFilled = (config: BusReferenceConfig | undefined) =>
  Boolean(config && ('groupAddress' in config ? config.groupAddress : config.propertyId).trim())

/**
 * Returns whether the link of a mapping is stored as `control` or as `status`. The hub has no
 * separate field for the link of an `attribute` mapping: with KNX it is stored as `status`, with
 * Matter as `control`.
 */
export const linkSideOf = (bus: Bus, { referenceType }: IntegrationMapping): LinkSide =>
  referenceType === 'attribute' ? (bus === 'knx' ? 'status' : 'control') : referenceType

export const toKnxLink = (stored: unknown): KnxReferenceConfig => {
  const { groupAddress, dptType, dpt } = isRecord(stored) ? stored : {}
  return {
    groupAddress: String(groupAddress ?? ''),
    dpt: dptMainNumber((dptType ?? dpt) as Dpt | undefined),
  }
}

export const toMatterLink = (stored: unknown): MatterReferenceConfig => {
  const { propertyId, clusterId, attributeId } = isRecord(stored) ? stored : {}
  return {
    propertyId: String(propertyId ?? ''),
    clusterId: Number(clusterId ?? 0),
    attributeId: Number(attributeId ?? 0),
  }
}

const linkParsers = {
  controlKnx: toKnxLink,
  statusKnx: toKnxLink,
  controlMatter: toMatterLink,
  statusMatter: toMatterLink,
}

/**
 * Returns a copy of the maps with the links that the hub has stored for these values. Edited links,
 * whose keys end with a number such as `brightness__0`, stay as they are.
 */
export function withStoredLinks(
  maps: ReferenceMaps,
  values: readonly DeviceValue[],
): ReferenceMaps {
  const updatedMaps = { ...maps }
  for (const name of mapNames) {
    const links: ReferenceMap<BusReferenceConfig> = { ...maps[name] }
    for (const value of values) {
      if (isRecord(value[name])) links[value.valueKey] = linkParsers[name](value[name])
      else delete links[value.valueKey]
    }
    Object.assign(updatedMaps, { [name]: links })
  }
  return updatedMaps
}

/** Returns only the links that have changed since `oldMaps`. */
export function linksChangedSince(maps: ReferenceMaps, oldMaps: ReferenceMaps): ReferenceMaps {
  const changedLinks = emptyReferences()
  for (const name of mapNames) {
    for (const [key, link] of Object.entries(maps[name])) {
      if (oldMaps[name][key] !== link) Object.assign(changedLinks[name], { [key]: link })
    }
  }
  return changedLinks
}

export const hasAnyLink = (maps: ReferenceMaps, bus: Bus) =>
  [mapOf(maps, bus, 'control'), mapOf(maps, bus, 'status')].some((map) =>
    Object.values(map).some(isFilled),
  )

export const mappingsOf = (valueKey: string, mappings: readonly IntegrationMapping[]) =>
  mappings.filter((mapping) => mapping.valueKey === valueKey)

/**
 * Returns the datapoints for the request that creates a device: every link that was filled in, with
 * the role that the class gives it.
 */
export function datapointsOf(
  values: readonly { valueKey: string }[],
  bus: Bus,
  maps: ReferenceMaps,
  mappings: readonly IntegrationMapping[],
) {
  const datapoint = (
    valueKey: string,
    config: BusReferenceConfig | undefined,
    role: string,
    extraConfig = {},
  ): object[] => {
    if (!config || !isFilled(config)) return []
    if ('groupAddress' in config) {
      const { groupAddress, dpt } = config
      return [{ property_key: valueKey, config: { groupAddress, dpt, role, ...extraConfig } }]
    }
    const { propertyId, clusterId, attributeId } = config
    return [
      {
        property_key: valueKey,
        propertyType: 'matter',
        propertyId,
        config: { clusterId, attributeId, role },
      },
    ]
  }
  return values.flatMap(({ valueKey }) => {
    const valueMappings = mappingsOf(valueKey, mappings)
    if (valueMappings.length === 0) {
      return (['control', 'status'] as const).flatMap((side) =>
        datapoint(valueKey, mapOf(maps, bus, side)[valueKey], side),
      )
    }
    return valueMappings.flatMap((mapping, position) => {
      const map = mapOf(maps, bus, linkSideOf(bus, mapping))
      const editedLink = map[referenceKey(valueKey, position)]
      const { knxRole, transformer, referenceType } = mapping
      return datapoint(valueKey, isFilled(editedLink) ? editedLink : map[valueKey], referenceType, {
        knxRole,
        transformer,
      })
    })
  })
}

/**
 * Returns whether the hub can store the link of this mapping for an existing device. The hub stores
 * only two links for each value, `control` and `status`. An `attribute` mapping has to use one of
 * these two, which is only possible if no other mapping of the value uses it.
 */
export function canStoreLink(
  bus: Bus,
  mapping: IntegrationMapping,
  mappings: readonly IntegrationMapping[],
): boolean {
  const side = linkSideOf(bus, mapping)
  return (
    mapping.referenceType === side ||
    !mappingsOf(mapping.valueKey, mappings).some(({ referenceType }) => referenceType === side)
  )
}

const matterDefaultsOf = (mapping?: IntegrationMapping) => ({
  clusterId: mapping?.matterClusterId,
  attributeId: mapping?.matterAttributeId,
})

/**
 * Returns the `control` and `status` links of a value as the hub expects them. A missing link is
 * sent with an empty address.
 */
export function referencesOf(
  valueKey: string,
  bus: Bus,
  maps: ReferenceMaps,
  mappings: readonly IntegrationMapping[],
) {
  const valueMappings = mappingsOf(valueKey, mappings)
  const link = (side: LinkSide) => {
    const map = mapOf(maps, bus, side)
    const editedLinks = valueMappings.flatMap((mapping, position) => {
      const config = map[referenceKey(valueKey, position)]
      const isStoredHere = linkSideOf(bus, mapping) === side && canStoreLink(bus, mapping, mappings)
      return config && isStoredHere ? [config] : []
    })
    // If several fields edit the same link, use the last one that isn't empty.
    const config = editedLinks.findLast(isFilled) ?? editedLinks.at(-1) ?? map[valueKey]
    const expectedMapping = valueMappings.find(({ referenceType }) => referenceType === side)
    if (bus === 'matter')
      return toValueReference(toMatterLink(config ?? matterDefaultsOf(expectedMapping)))
    const { groupAddress, dpt } = toKnxLink(config ?? { dpt: expectedMapping?.knxDpt })
    return toValueReference({ groupAddress: groupAddress.trim(), dpt })
  }
  return { control: link('control'), status: link('status') }
}
