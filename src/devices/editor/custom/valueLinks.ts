import { isRecord } from '@/core/hubList'
import { saysSame } from '@/core/ownChanges'
import type { DeviceValue } from '@/devices/model/types'
import type { ValueLinks } from '../deviceRequests'
import { knxLink, matterLink } from '../referenceMaps'
import {
  toValueReference,
  type ReferenceConfig,
  type TransformerConfig,
} from '../references/references'

/** Where a value is read from and where it is sent to, as the form holds it. */
export interface LinkForm {
  status?: ReferenceConfig | null
  control?: ReferenceConfig | null
  transformer: TransformerConfig
}

/** What the inputs of all integrations need to know of the device's own. */
export interface LinkSource {
  integrationId: string
  integrationType: string
  matterEndpointId?: string
}

export const noLinks = (): LinkForm => ({ status: null, control: null, transformer: {} })

const controlFields = ['haDomain', 'haService', 'haServiceOn', 'haServiceOff', 'haServiceParam']
/** Whatever else is stored beside them belongs to the datapoint, and changes with it. */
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

type Side = 'status' | 'control'

function storedIn(value: DeviceValue, side: Side) {
  const reference = value[`${side}Reference`]
  if (!isRecord(reference)) return null
  const { propertyType, propertyId, transformerConfig } = reference
  return {
    type: String(propertyType ?? ''),
    id: String(propertyId ?? ''),
    details: isRecord(transformerConfig) ? transformerConfig : {},
  }
}

function linkOf(value: DeviceValue, side: Side): ReferenceConfig | null {
  const { type, id = '', details = {} } = storedIn(value, side) ?? {}
  switch (type) {
    case 'knx': {
      const known = knxLink(value[`${side}Knx`])
      const address = (side === 'status' && details.groupAddress) || known.groupAddress
      return address ? { ...known, groupAddress: String(address) } : null
    }
    case 'matter':
      return { ...matterLink(value[`${side}Matter`]), propertyId: id }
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

/** How the hub turns what it reads into the value. Some hubs write its numbers as texts. */
export function transformerOf(value: DeviceValue): TransformerConfig {
  const transformer = pick(storedIn(value, 'status')?.details ?? {}, transformerFields)
  for (const name of ['scaleFactor', 'valueOffset']) {
    if (name in transformer) transformer[name] = Number(transformer[name])
  }
  return transformer
}

/** The links of a value as the hub has them. */
export const linksOf = (value: DeviceValue): LinkForm => ({
  status: linkOf(value, 'status'),
  control: linkOf(value, 'control'),
  transformer: transformerOf(value),
})

export type Whole<T> = { [K in keyof T]: [T[K]] }

/**
 * A value's links as they are merged with what others saved: each is one thing, its address with its
 * type, as lists are.
 */
export const whole = <T extends object>(links: T) =>
  Object.fromEntries(Object.entries(links).map(([side, link]) => [side, [link]])) as Whole<T>
export const unwhole = <T extends object>(links: Whole<T>) =>
  Object.fromEntries(Object.entries<[unknown]>(links).map(([side, [link]]) => [side, link])) as T

export const asSent = ({ status, control, transformer }: LinkForm): Required<ValueLinks> => ({
  status: toValueReference(status, transformer),
  control: toValueReference(control),
})

/** An input that was emptied may hold a link to nothing. */
function filled(link?: ReferenceConfig | null) {
  const sent = toValueReference(link)
  return sent?.groupAddress === '' || sent?.propertyId === '' ? null : link
}

/**
 * The links as they are sent to a value that may have some, `now` as the form would show them. One that
 * wasn't changed is left out, and so stays as it is: the hub may know more of it than the form, or the
 * form can't show it at all, such as a Modbus register's.
 */
export function asChanged(links: LinkForm, now: LinkForm, held: DeviceValue): ValueLinks {
  const sent: ValueLinks = asSent(links)
  const isTransformed = !saysSame(links.transformer, now.transformer)
  for (const side of ['status', 'control'] as const) {
    const link = filled(links[side])
    const isSame = saysSame(link, filled(now[side]))
    const isOther = side === 'status' && link && isTransformed
    if (storedIn(held, side) && isSame && !isOther) delete sent[side]
  }
  return sent
}

const sources: Record<string, string> = {
  homeassistant: 'HA',
  knx: 'KNX',
  matter: 'Matter',
  zwave: 'Z-Wave',
  zigbee: 'Zigbee',
}

/** What a value is linked to on one side, for its badge. */
export function sourceLabel(value: DeviceValue, side: Side): string | null {
  const stored = storedIn(value, side)
  return stored && (sources[stored.type] ?? stored.type)
}
