import type { ValueReference } from '@/devices/editor/references/references'
import type { SentValue } from '../home'

type LinkDirection = 'control' | 'status'

/** The field of a link that contains the id of the datapoint, by type of link. */
const idFields: Record<ValueReference['propertyType'], string> = {
  knx: 'groupAddress',
  matter: 'propertyId',
  homeassistant: 'haEntityId',
  zwave: 'zwaveValueId',
  zigbee: 'zigbeeAttributeId',
}

export const isLinkType = (type: unknown): type is ValueReference['propertyType'] =>
  typeof type === 'string' && Object.hasOwn(idFields, type)

export const datapointOf = (link: ValueReference) => String(link[idFields[link.propertyType]] ?? '')

/** Links a value to a datapoint, or removes its link if `link` is null or names no datapoint. */
export function setLink(value: SentValue, direction: LinkDirection, link: ValueReference | null) {
  for (const kind of ['Reference', 'Knx', 'Matter']) delete value[direction + kind]
  const propertyId = link && datapointOf(link)
  if (!link || !propertyId) return
  const { propertyType, groupAddress, dpt, clusterId, attributeId } = link
  const transformerConfig = { ...link.transformerConfig, groupAddress }
  value[`${direction}Reference`] = { propertyType, propertyId, transformerConfig }
  if (propertyType === 'knx') value[`${direction}Knx`] = { groupAddress, dptType: dpt }
  if (propertyType === 'matter')
    value[`${direction}Matter`] = { propertyId, clusterId, attributeId }
}

/**
 * Returns a value without its links. Only the setup of a single device needs them, so device lists
 * leave them out.
 */
export function withoutLinks(value: SentValue): SentValue {
  const {
    controlReference,
    controlKnx,
    controlMatter,
    statusReference,
    statusKnx,
    statusMatter,
    ...rest
  } = value
  return rest as SentValue
}
