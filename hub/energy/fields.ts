/*
 * Turns the untyped body of an energy request into a typed record, or throws an error that names
 * what is wrong. The exported readers build a new object from known fields only, so anything else
 * in the body is dropped. They never change `home` but look up the devices and values that a body
 * refers to. Since a reader throws before it returns, its caller can store the result in one step.
 */
import type {
  EnergyConfig,
  EnergySource,
  ScheduleBody,
  TariffBracket,
} from '@/services/energy/types'
import type { Home } from '../home/home'
import { flagOf, HubError, numberIn, textOf } from '../http'

/* Reads and checks the fields of energy requests. */

type Body = Record<string, unknown>

/**
 * The keys are also the list of source types that `sourceIn` accepts, so a new type needs an icon
 * here.
 */
const icons: Record<string, string> = {
  SOLAR: 'solar_power',
  GRID: 'electric_bolt',
  INVERTER: 'settings_input_component',
  GENERATOR: 'bolt',
  CUSTOM: 'device_hub',
  BATTERY: 'battery_5_bar',
  WATER_TANK: 'water_full',
  HOME_LOAD: 'home',
  CAR_CHARGER: 'ev_station',
  APPLIANCE: 'kitchen',
}

export function configIn(body: Body): EnergyConfig {
  return {
    enabled: flagOf(body, 'enabled'),
    currency: textOf(body, 'currency').slice(0, 5),
    priceProvider: oneOf(body, 'priceProvider', ['MANUAL', 'ENTSOE', 'TIBBER', 'CUSTOM_API']),
    priceApiKey: optionalText(body, 'priceApiKey'),
    priceApiUrl: optionalText(body, 'priceApiUrl'),
    optimizationMode: oneOf(body, 'optimizationMode', [
      'MINIMIZE_COST',
      'MAXIMIZE_SELF_CONSUMPTION',
      'BALANCED',
    ]),
    geminiEnabled: flagOf(body, 'geminiEnabled'),
    locationLatitude: optionalNumber(body, 'locationLatitude', -90, 90),
    locationLongitude: optionalNumber(body, 'locationLongitude', -180, 180),
  }
}

export function sourceIn(body: Body, home: Home): Omit<EnergySource, 'id'> {
  const { color } = body
  if (typeof color !== 'string' || !/^#[\da-f]{6}$/i.test(color)) {
    throw new HubError(400, 'color must be like #f59e0b')
  }
  // Has to come before the icon is looked up: it only lets keys of `icons` through, which is why
  // `icons[sourceType]` can't be undefined.
  const sourceType = oneOf(body, 'sourceType', Object.keys(icons))
  return {
    name: textOf(body, 'name'),
    category: oneOf(body, 'category', ['SOURCE', 'STORAGE', 'LOAD']),
    sourceType,
    color,
    icon: icons[sourceType]!,
    powerValue: valueWithId(body.powerValueId, home),
    energyValue: valueWithId(body.energyValueId, home),
    deviceId: existingDeviceId(body.deviceId, home),
    capacityKwh: optionalNumber(body, 'capacityKwh', 0, 100_000),
    enabled: flagOf(body, 'enabled'),
  }
}

export function bracketsIn({ brackets }: Body): TariffBracket[] {
  if (!Array.isArray(brackets)) throw new HubError(400, 'brackets must be a list')
  // The order of the two times isn't checked, because a bracket from 22:00 to 06:00 spans
  // midnight. Brackets may also overlap, and `tariffPrice` then takes the first that fits.
  return (brackets as Body[]).map((bracket) => ({
    startTime: parseClock(bracket.startTime, 'startTime'),
    endTime: parseClock(bracket.endTime, 'endTime'),
    pricePerKwh: bracket.pricePerKwh === '' ? '' : numberIn(bracket, 'pricePerKwh', 0, 1000),
  }))
}

export function scheduleIn(body: Body, home: Home): ScheduleBody {
  // Null here means that the id was left out, which a source may do but a schedule may not. An
  // unknown id has already thrown a 404.
  const deviceId = existingDeviceId(body.deviceId, home)
  if (!deviceId) throw new HubError(400, 'deviceId is required')
  return {
    deviceId,
    label: optionalText(body, 'label'),
    preferredStart: body.preferredStart ? parseClock(body.preferredStart, 'preferredStart') : null,
    preferredEnd: body.preferredEnd ? parseClock(body.preferredEnd, 'preferredEnd') : null,
    durationMinutes: optionalNumber(body, 'durationMinutes', 0, 1440),
    priority: numberIn(body, 'priority', 0, 10),
  }
}

function valueWithId(id: unknown, home: Home) {
  if (!id) return null
  const value = home.devices.flatMap(({ values }) => values).find((item) => item.id === id)
  if (!value) throw new HubError(404, 'Value not found')
  // Copies the name as it is now, so renaming the value later doesn't change the stored record.
  return { id: value.id, name: value.name ?? value.valueKey }
}

function existingDeviceId(id: unknown, home: Home): string | null {
  if (!id) return null
  if (!home.devices.some((device) => device.id === id)) throw new HubError(404, 'Device not found')
  // The cast holds because the id was strictly equal to that of a device.
  return id as string
}

function parseClock(value: unknown, name: string): string {
  // Insists on two digits for the hour, since `tariffPrice` compares times as text: "07:30" sorts
  // before "10:00", but "7:30" would sort after it. 23:59 passes and 24:00 doesn't.
  if (typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)) return value
  throw new HubError(400, `${name} must be like 07:30`)
}

function oneOf<T extends string>(body: Body, name: string, values: T[]): T {
  // Returns the item of the list and not the field, which gives the result its narrow type without
  // a cast.
  const value = values.find((item) => item === body[name])
  if (!value) throw new HubError(400, `${name} must be one of ${values.join(', ')}`)
  return value
}

/**
 * Never throws: a field that isn't text is treated like a missing one.
 */
const optionalText = (body: Body, name: string) =>
  typeof body[name] === 'string' ? (body[name] as string) : ''

/**
 * Returns null if the field is missing or empty. The client sends an empty string if the user has
 * cleared the field.
 */
const optionalNumber = (body: Body, name: string, min: number, max: number) =>
  (body[name] ?? '') === '' ? null : numberIn(body, name, min, max)
