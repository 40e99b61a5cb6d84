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
 * The links between a device's values and datapoints, while they are edited. Each map holds the
 * stored link under the value's key, such as `brightness`, and the edited ones under
 * `brightness__0`, `brightness__1` and so on, one for each mapping. An edited link takes precedence
 * over the stored one.
 */

export interface ReferenceMaps {
  controlKnx: ReferenceMap<KnxReferenceConfig>
  statusKnx: ReferenceMap<KnxReferenceConfig>
  controlMatter: ReferenceMap<MatterReferenceConfig>
  statusMatter: ReferenceMap<MatterReferenceConfig>
}

/** The integrations whose datapoints the list of values can link to. */
export type Bus = 'knx' | 'matter'
export type Side = 'control' | 'status'
export type Config = KnxReferenceConfig | MatterReferenceConfig

const names = {
  knx: { control: 'controlKnx', status: 'statusKnx' },
  matter: { control: 'controlMatter', status: 'statusMatter' },
} as const
const mapNames = [...Object.values(names.knx), ...Object.values(names.matter)]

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

const mapOf = (maps: ReferenceMaps, bus: Bus, side: Side): ReferenceMap<Config> =>
  maps[names[bus][side]]

export const isFilled = (config: Config | undefined) =>
  Boolean(config && ('groupAddress' in config ? config.groupAddress : config.propertyId).trim())

/**
 * Returns whether the link of a mapping is stored as `control` or as `status`. An `attribute` has
 * no field of its own: with KNX its link is stored as `status`, with Matter as `control`.
 */
export const sideOf = (bus: Bus, { referenceType }: IntegrationMapping): Side =>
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

const readers = {
  controlKnx: toKnxLink,
  statusKnx: toKnxLink,
  controlMatter: toMatterLink,
  statusMatter: toMatterLink,
}

/**
 * Returns a copy of the maps in which the links of these values are replaced by those that the hub
 * has stored.
 */
export function withStoredLinks(
  maps: ReferenceMaps,
  values: readonly DeviceValue[],
): ReferenceMaps {
  const next = { ...maps }
  for (const name of mapNames) {
    const links: ReferenceMap<Config> = { ...maps[name] }
    for (const value of values) {
      if (isRecord(value[name])) links[value.valueKey] = readers[name](value[name])
      else delete links[value.valueKey]
    }
    Object.assign(next, { [name]: links })
  }
  return next
}

/** Returns only the links that have changed since `before`. */
export function changedSince(maps: ReferenceMaps, before: ReferenceMaps): ReferenceMaps {
  const next = emptyReferences()
  for (const name of mapNames) {
    for (const [key, link] of Object.entries(maps[name])) {
      if (before[name][key] !== link) Object.assign(next[name], { [key]: link })
    }
  }
  return next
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
    config: Config | undefined,
    role: string,
    more = {},
  ): object[] => {
    if (!config || !isFilled(config)) return []
    if ('groupAddress' in config) {
      const { groupAddress, dpt } = config
      return [{ property_key: valueKey, config: { groupAddress, dpt, role, ...more } }]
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
    const own = mappingsOf(valueKey, mappings)
    if (own.length === 0) {
      return (['control', 'status'] as const).flatMap((side) =>
        datapoint(valueKey, mapOf(maps, bus, side)[valueKey], side),
      )
    }
    return own.flatMap((mapping, position) => {
      const map = mapOf(maps, bus, sideOf(bus, mapping))
      const typed = map[referenceKey(valueKey, position)]
      const { knxRole, transformer, referenceType } = mapping
      return datapoint(valueKey, isFilled(typed) ? typed : map[valueKey], referenceType, {
        knxRole,
        transformer,
      })
    })
  })
}

/**
 * Returns whether the hub can store the link of this mapping for an existing device. A value has
 * only two links, `control` and `status`. An `attribute` mapping uses one of them if no other
 * mapping needs it.
 */
export function canStoreLink(
  bus: Bus,
  mapping: IntegrationMapping,
  mappings: readonly IntegrationMapping[],
): boolean {
  const side = sideOf(bus, mapping)
  return (
    mapping.referenceType === side ||
    !mappingsOf(mapping.valueKey, mappings).some(({ referenceType }) => referenceType === side)
  )
}

const expectedMatter = (mapping?: IntegrationMapping) => ({
  clusterId: mapping?.matterClusterId,
  attributeId: mapping?.matterAttributeId,
})

/**
 * Returns both links of a value as the hub expects them. A missing link is sent with an empty
 * address.
 */
export function referencesOf(
  valueKey: string,
  bus: Bus,
  maps: ReferenceMaps,
  mappings: readonly IntegrationMapping[],
) {
  const own = mappingsOf(valueKey, mappings)
  const link = (side: Side) => {
    const map = mapOf(maps, bus, side)
    const typed = own.flatMap((mapping, position) => {
      const config = map[referenceKey(valueKey, position)]
      const counts = sideOf(bus, mapping) === side && canStoreLink(bus, mapping, mappings)
      return config && counts ? [config] : []
    })
    // If several fields edit the same link, use the last one that isn't empty.
    const config = typed.findLast(isFilled) ?? typed.at(-1) ?? map[valueKey]
    const expected = own.find(({ referenceType }) => referenceType === side)
    if (bus === 'matter') return toValueReference(toMatterLink(config ?? expectedMatter(expected)))
    const { groupAddress, dpt } = toKnxLink(config ?? { dpt: expected?.knxDpt })
    return toValueReference({ groupAddress: groupAddress.trim(), dpt })
  }
  return { control: link('control'), status: link('status') }
}
