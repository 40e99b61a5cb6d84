import type { BridgeDeviceType, HubValue, ValueMapping } from './bridgeDevices'

/** What a type of device starts with, tied to the values that this device has. */
export function defaultMappings(
  types: readonly BridgeDeviceType[],
  type: string,
  values: readonly HubValue[] = [],
): ValueMapping[] {
  const known = types.find((item) => item.type === type)
  return (known?.defaultMappings ?? []).map((mapping) => ({
    ...copied({ ...mapping, valueId: '', transformerConfig: mapping.transformerConfig }),
    valueId: values.find(({ valueKey }) => valueKey === mapping.valueKey)?.id ?? '',
  }))
}

/** The fields that the hub keeps, apart from the record that they came in. */
export const copied = ({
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

/** On and off: what most devices have, and a beginning for the others. */
export const newMapping = (): ValueMapping => ({
  valueId: '',
  valueKey: '',
  matterClusterId: 6,
  matterAttributeId: 0,
  direction: 'bidirectional',
  transformerConfig: null,
})
