import type { EnumOption } from '@/devices/model/types'
import type { SentDevice, SentValue } from './home'

/* Short words for the records of the home, so that a device is a line or two. */

const LONG_AGO = '2024-03-02T09:00:00.000Z'
export const dated = { createdAt: LONG_AGO, updatedAt: LONG_AGO }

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

/** Something that is on or off, logged as it is switched. */
export const flag = (key: string, name: string, on: boolean, more?: More) =>
  draft(key, name, 'boolean', on, { loggingType: 'Setpoint', ...more })

/** A push: it is set, and nothing remains of it. */
export const push = (key: string, name: string) => flag(key, name, false, { loggingType: 'None' })

/** A number that people set. */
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

/** Something that the device notices. */
export const notice = (key: string, name: string, on = false, more?: More) =>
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

/** A device of a class; `icon` and control kind follow the class unless they are given. */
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
    ...dated,
    ...about,
    values: [],
  }
  return withValues(
    record,
    values.filter((value) => !!value),
  )
}

/** The device with these values after its own. */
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
      ...dated,
      // What can be set leads to a datapoint of its integration.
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
