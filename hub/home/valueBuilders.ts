import type { EnumOption } from '@/devices/model/types'
import type { SentDevice, SentValue } from './home'

/* Short functions for the records of the home, so that a device takes only a line or two. */

const LONG_AGO = '2024-03-02T09:00:00.000Z'
export const timestamps = { createdAt: LONG_AGO, updatedAt: LONG_AGO }

type Draft = Pick<SentValue, 'valueKey' | 'currentValue'> & Partial<SentValue>
type More = Partial<SentValue>

export const draft = (
  valueKey: string,
  name: string,
  valueType: string,
  currentValue: unknown,
  more?: More,
): Draft => ({
  valueKey,
  name,
  valueType,
  currentValue,
  ...more,
})

/** A value that can be switched on and off. */
export const flag = (key: string, name: string, on: boolean, more?: More) =>
  draft(key, name, 'boolean', on, { loggingType: 'Setpoint', ...more })

/** A push button. Its presses aren't logged. */
export const push = (key: string, name: string) => flag(key, name, false, { loggingType: 'None' })

/** A number that users can set. */
export const level = (
  key: string,
  name: string,
  value: number,
  [min_value, max_value, step]: [number, number, number],
  unit: string | null = '%',
  more?: More,
) =>
  draft(key, name, 'number', value, {
    unit,
    min_value,
    max_value,
    step,
    metadata: { min_value, max_value, step },
    decimalPlaces: step < 1 ? 1 : 0,
    loggingType: 'Setpoint',
    ...more,
  })

/** A number that the device measures. */
export const reading = (
  key: string,
  name: string,
  value: number,
  unit: string | null,
  decimalPlaces = 0,
  more?: More,
) =>
  draft(key, name, 'number', value, {
    unit,
    decimalPlaces,
    modeSettable: false,
    loggingType: 'Analog',
    ...more,
  })

/** An on/off value that the device reports, such as motion. */
export const detection = (key: string, name: string, on = false, more?: More) =>
  draft(key, name, 'boolean', on, { modeSettable: false, loggingType: 'Digital', ...more })

export const choice = (
  key: string,
  name: string,
  value: string | number,
  labels: Record<string | number, string>,
  more?: More,
) => {
  const numeric = typeof value === 'number'
  const enum_options: EnumOption[] = Object.entries(labels).map(([option, label]) => ({
    value: numeric ? Number(option) : option,
    label,
  }))
  return draft(key, name, 'enum', value, { enum_options, loggingType: 'Setpoint', ...more })
}

export const text = (key: string, name: string, value: string | null, more?: More) =>
  draft(key, name, 'string', value, more)

export type About = Partial<Omit<SentDevice, 'id' | 'values'>>

/**
 * Creates a device. Its `deviceControl` is the same as `deviceType`, unless `about` contains
 * another one.
 */
export function device(
  deviceType: string,
  id: string,
  deviceName: string,
  about: About,
  ...values: (Draft | false | undefined | '' | 0)[]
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
    ...about,
    values: [],
  }
  return withValues(
    record,
    values.filter((value) => !!value),
  )
}

/** Returns the device with these values in addition to its own. */
export const withValues = (owner: SentDevice, drafts: Draft[]): SentDevice => ({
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
      lastUpdated: LONG_AGO,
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
