import type { ValueReference } from '@/devices/editor/references/references'
import type { SentValue } from '../home'

type Side = 'control' | 'status'

/** Which field of a link names the datapoint. */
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

/** Links a value, or takes its link away where none is named. */
export function setLink(value: SentValue, side: Side, link: ValueReference | null) {
  for (const kind of ['Reference', 'Knx', 'Matter']) delete value[side + kind]
  const propertyId = link && datapointOf(link)
  if (!link || !propertyId) return
  const { propertyType, groupAddress, dpt, clusterId, attributeId } = link
  const transformerConfig = { ...link.transformerConfig, groupAddress }
  value[`${side}Reference`] = { propertyType, propertyId, transformerConfig }
  if (propertyType === 'knx') value[`${side}Knx`] = { groupAddress, dptType: dpt }
  if (propertyType === 'matter') value[`${side}Matter`] = { propertyId, clusterId, attributeId }
}

/** Only who sets a device up reads its links: the list of all devices does without. */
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
