import type { EnumOption } from '@/devices/model/types'
import type { SentDevice, SentValue } from './home'

/*
 * Functions that create the values and devices of the home, so that a device takes only a line or
 * two.
 */

const CREATED_AT = '2024-03-02T09:00:00.000Z'
export const timestamps = { createdAt: CREATED_AT, updatedAt: CREATED_AT }

type ValueDraft = Pick<SentValue, 'valueKey' | 'currentValue'> & Partial<SentValue>
type ExtraFields = Partial<SentValue>

export const valueDraft = (
  valueKey: string,
  name: string,
  valueType: string,
  currentValue: unknown,
  extraFields?: ExtraFields,
): ValueDraft => ({
  valueKey,
  name,
  valueType,
  currentValue,
  ...extraFields,
})

/** A value that can be switched on and off. */
export const flag = (key: string, name: string, on: boolean, extraFields?: ExtraFields) =>
  valueDraft(key, name, 'boolean', on, { loggingType: 'Setpoint', ...extraFields })

/** A push button. Its presses aren't logged. */
export const pushButton = (key: string, name: string) =>
  flag(key, name, false, { loggingType: 'None' })

/** A number that users can set. */
export const level = (
  key: string,
  name: string,
  value: number,
  [min_value, max_value, step]: [number, number, number],
  unit: string | null = '%',
  extraFields?: ExtraFields,
) =>
  valueDraft(key, name, 'number', value, {
    unit,
    min_value,
    max_value,
    step,
    metadata: { min_value, max_value, step },
    decimalPlaces: step < 1 ? 1 : 0,
    loggingType: 'Setpoint',
    ...extraFields,
  })

/** A number that the device measures. */
export const reading = (
  key: string,
  name: string,
  value: number,
  unit: string | null,
  decimalPlaces = 0,
  extraFields?: ExtraFields,
) =>
  valueDraft(key, name, 'number', value, {
    unit,
    decimalPlaces,
    modeSettable: false,
    loggingType: 'Analog',
    ...extraFields,
  })

/** An on/off value that the device reports, such as motion. */
export const detection = (key: string, name: string, on = false, extraFields?: ExtraFields) =>
  valueDraft(key, name, 'boolean', on, {
    modeSettable: false,
    loggingType: 'Digital',
    ...extraFields,
  })

export const choice = (
  key: string,
  name: string,
  value: string | number,
  labels: Record<string | number, string>,
  extraFields?: ExtraFields,
) => {
  const numeric = typeof value === 'number'
  const enum_options: EnumOption[] = Object.entries(labels).map(([option, label]) => ({
    value: numeric ? Number(option) : option,
    label,
  }))
  return valueDraft(key, name, 'enum', value, {
    enum_options,
    loggingType: 'Setpoint',
    ...extraFields,
  })
}

export const text = (key: string, name: string, value: string | null, extraFields?: ExtraFields) =>
  valueDraft(key, name, 'string', value, extraFields)

export type DeviceFields = Partial<Omit<SentDevice, 'id' | 'values'>>

/**
 * Creates a device. Its `deviceControl` is the same as `deviceType`, unless `deviceFields` contains
 * another one.
 */
export function device(
  deviceType: string,
  id: string,
  deviceName: string,
  deviceFields: DeviceFields,
  ...values: (ValueDraft | false | undefined | '' | 0)[]
): SentDevice {
  const record: SentDevice = {
    id,
    deviceName,
    deviceType,
    deviceControl: deviceType,
    roomId: null,
    integrationId: null,
    endpointId: null,
    icon: null,
    enabled: true,
    config: {},
    metadata: {},
    settings: {},
    logicScript: null,
    sortOrder: 0,
    shortName: null,
    speechFullName: null,
    speechShortName: null,
    thumbnailUrl: null,
    statusThumbnailUrls: null,
    ...timestamps,
    ...deviceFields,
    values: [],
  }
  return withValues(
    record,
    values.filter((value) => !!value),
  )
}

/** Returns the device with these values in addition to its own. */
export const withValues = (owner: SentDevice, drafts: ValueDraft[]): SentDevice => ({
  ...owner,
  values: [
    ...owner.values,
    ...drafts.map((value) => ({
      id: `${owner.id}.${value.valueKey}`,
      deviceId: owner.id,
      unit: null,
      decimalPlaces: null,
      modeSettable: true,
      loggingType: 'None' as const,
      metadata: null,
      source: 'device',
      lastUpdated: CREATED_AT,
      ...timestamps,
      // A value that can be set needs a reference to a datapoint of its integration.
      references:
        value.modeSettable === false ? [] : [{ propertyId: `${owner.id}/${value.valueKey}` }],
      ...value,
    })),
  ],
})

/** Puts devices into a room, in the order in which they are listed. */
export const inRoom = (roomId: string | null, integrationId: string, devices: SentDevice[]) =>
  devices.map((item, index) => ({
    ...item,
    roomId,
    integrationId: item.integrationId ?? integrationId,
    sortOrder: index,
  }))
