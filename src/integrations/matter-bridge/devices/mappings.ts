import type { BridgeDeviceType, HubValue, ValueMapping } from './bridgeDevices'

/**
 * Returns the default mappings of a device type. Each is linked to the device's value with the same
 * key, if there is one.
 */
export function defaultMappings(
  types: readonly BridgeDeviceType[],
  type: string,
  values: readonly HubValue[] = [],
): ValueMapping[] {
  const deviceType = types.find((item) => item.type === type)
  return (deviceType?.defaultMappings ?? []).map((mapping) => ({
    ...pickMappingFields({ ...mapping, valueId: '', transformerConfig: mapping.transformerConfig }),
    valueId: values.find(({ valueKey }) => valueKey === mapping.valueKey)?.id ?? '',
  }))
}

/** Returns a copy of a mapping with only the fields that the hub stores. */
export const pickMappingFields = ({
  valueId,
  valueKey,
  matterClusterId,
  matterAttributeId,
  direction,
  transformerConfig,
}: ValueMapping): ValueMapping => ({
  valueId,
  valueKey,
  matterClusterId,
  matterAttributeId,
  direction,
  transformerConfig: transformerConfig ?? null,
})

/** Returns a new mapping. It begins with the on/off attribute, because most devices have it. */
export const newMapping = (): ValueMapping => ({
  valueId: '',
  valueKey: '',
  matterClusterId: 6,
  matterAttributeId: 0,
  direction: 'bidirectional',
  transformerConfig: null,
})
