import { isRecord } from '@/core/parseRecords'
import { isSameValue } from '@/core/mergeOwnChanges'
import type { DeviceValue } from '@/devices/model/types'
import type { ValueLinks } from '../deviceRequests'
import { toKnxLink, toMatterLink } from '../referenceMaps'
import {
  toValueReference,
  type ReferenceConfig,
  type TransformerConfig,
} from '../references/references'

/**
 * The datapoints that a value is linked to, as the form edits them. The hub reads the value from
 * `status` and sends it to `control`.
 */
export interface LinkForm {
  status?: ReferenceConfig | null
  control?: ReferenceConfig | null
  transformer: TransformerConfig
}

/** The integration whose datapoints the user can choose from. */
export interface LinkSource {
  integrationId: string
  integrationType: string
  matterEndpointId?: string
}

export const emptyLinks = (): LinkForm => ({ status: null, control: null, transformer: {} })

const controlFields = ['haDomain', 'haService', 'haServiceOn', 'haServiceOff', 'haServiceParam']
/**
 * The fields of a stored `transformerConfig` that the user can edit. The other fields describe the
 * datapoint and are replaced when the user chooses another datapoint.
 */
const transformerFields = [
  'haStateTrue',
  'haStateFalse',
  'scaleFactor',
  'valueOffset',
  'enumMappings',
]

const pick = (record: Record<string, unknown>, fields: readonly string[]) =>
  Object.fromEntries(
    fields.filter((name) => (record[name] ?? null) !== null).map((name) => [name, record[name]]),
  )

type LinkSide = 'status' | 'control'

function storedLink(value: DeviceValue, side: LinkSide) {
  const reference = value[`${side}Reference`]
  if (!isRecord(reference)) return null
  const { propertyType, propertyId, transformerConfig } = reference
  return {
    type: String(propertyType ?? ''),
    id: String(propertyId ?? ''),
    details: isRecord(transformerConfig) ? transformerConfig : {},
  }
}

function linkOf(value: DeviceValue, side: LinkSide): ReferenceConfig | null {
  const { type, id = '', details = {} } = storedLink(value, side) ?? {}
  switch (type) {
    case 'knx': {
      const knxLink = toKnxLink(value[`${side}Knx`])
      const address = (side === 'status' && details.groupAddress) || knxLink.groupAddress
      return address ? { ...knxLink, groupAddress: String(address) } : null
    }
    case 'matter':
      return { ...toMatterLink(value[`${side}Matter`]), propertyId: id }
    case 'zwave':
      return { zwaveValueId: id, zwaveEndpointId: '' }
    case 'zigbee':
      return { zigbeeAttributeId: id, zigbeeEndpointId: '' }
    case 'homeassistant':
      return {
        haEntityId: id,
        entityId: String(details.entityId ?? ''),
        domain: String(details.domain ?? ''),
        ...(side === 'status'
          ? { haField: String(details.haField ?? 'state') }
          : pick(details, controlFields)),
      }
    default:
      return null
  }
}

/**
 * Returns how the hub converts a reading of the datapoint into the value. Some hubs send
 * `scaleFactor` and `valueOffset` as strings, so they are converted to numbers.
 */
export function transformerOf(value: DeviceValue): TransformerConfig {
  const transformer = pick(storedLink(value, 'status')?.details ?? {}, transformerFields)
  for (const name of ['scaleFactor', 'valueOffset']) {
    if (name in transformer) transformer[name] = Number(transformer[name])
  }
  return transformer
}

/** Fills the form with the stored links of a value. */
export const linkFormOf = (value: DeviceValue): LinkForm => ({
  status: linkOf(value, 'status'),
  control: linkOf(value, 'control'),
  transformer: transformerOf(value),
})

export type WrappedLinks<T> = { [K in keyof T]: [T[K]] }

/**
 * Wraps each link of a value in an array, so that `beginEdit` merges a link only as a whole.
 * Otherwise, if two users changed the same link, `beginEdit` could combine the address from one
 * user with the datapoint type from the other. `unwrapLinks` removes the arrays.
 */
export const wrapLinks = <T extends object>(links: T) =>
  Object.fromEntries(Object.entries(links).map(([side, link]) => [side, [link]])) as WrappedLinks<T>
export const unwrapLinks = <T extends object>(links: WrappedLinks<T>) =>
  Object.fromEntries(Object.entries<[unknown]>(links).map(([side, [link]]) => [side, link])) as T

export const toValueLinks = ({ status, control, transformer }: LinkForm): Required<ValueLinks> => ({
  status: toValueReference(status, transformer),
  control: toValueReference(control),
})

/**
 * Returns null if the link has no address, because the user has emptied the input. An empty link
 * then counts as equal to a missing one.
 */
function linkOrNull(link?: ReferenceConfig | null) {
  const reference = toValueReference(link)
  return reference?.groupAddress === '' || reference?.propertyId === '' ? null : link
}

/**
 * Returns the links to send for a value. A stored link that the user hasn't changed isn't sent.
 * Otherwise the hub would lose the fields of the link that the form doesn't know, or the whole link
 * if the form can't show it, such as a link to a Modbus register.
 *
 * `storedLinks` contains the links of `storedValue` as the form shows them.
 */
export function changedLinks(
  links: LinkForm,
  storedLinks: LinkForm,
  storedValue: DeviceValue,
): ValueLinks {
  const changes: ValueLinks = toValueLinks(links)
  const isTransformerChanged = !isSameValue(links.transformer, storedLinks.transformer)
  for (const side of ['status', 'control'] as const) {
    const link = linkOrNull(links[side])
    const isUnchanged = isSameValue(link, linkOrNull(storedLinks[side]))
    const needsTransformer = side === 'status' && link && isTransformerChanged
    if (storedLink(storedValue, side) && isUnchanged && !needsTransformer) delete changes[side]
  }
  return changes
}

const integrationLabels: Record<string, string> = {
  homeassistant: 'HA',
  knx: 'KNX',
  matter: 'Matter',
  zwave: 'Z-Wave',
  zigbee: 'Zigbee',
}

/** Returns the name of the integration that a value is linked to, for a badge. */
export function sourceLabel(value: DeviceValue, side: LinkSide): string | null {
  const link = storedLink(value, side)
  return link && (integrationLabels[link.type] ?? link.type)
}
