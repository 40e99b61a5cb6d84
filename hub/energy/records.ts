/*
 * Builds the energy settings, sources, tariffs and schedules that a home starts with. Each
 * exported function makes new objects at every call, so changes to one home's records don't reach
 * those of another. The records refer to devices by id, and these ids have to match the devices of
 * the home.
 */
import type {
  EnergyConfig,
  EnergySchedule,
  EnergySource,
  EnergyTariff,
} from '@/services/energy/types'

export const configOfHome = (): EnergyConfig => ({
  enabled: true,
  currency: '€',
  priceProvider: 'ENTSOE',
  priceApiKey: 'linden-house-market-key',
  priceApiUrl: '',
  optimizationMode: 'MAXIMIZE_SELF_CONSUMPTION',
  geminiEnabled: true,
  locationLatitude: 46.0511,
  locationLongitude: 14.5051,
})

/**
 * `extraFields` is spread last, so it replaces the defaults above it. Without it a source has no
 * device, values or capacity.
 */
const source = (
  id: string,
  name: string,
  [category, sourceType]: [EnergySource['category'], string],
  [icon, color]: [string, string],
  extraFields: Partial<EnergySource> = {},
): EnergySource => ({
  id,
  name,
  category,
  sourceType,
  color,
  icon,
  powerValue: null,
  energyValue: null,
  deviceId: null,
  capacityKwh: null,
  enabled: true,
  ...extraFields,
})

/**
 * Builds ids from the device and the value, such as `heat-pump.active_power`.
 */
const meter = (device: string, name: string): Partial<EnergySource> => ({
  powerValue: { id: `${device}.active_power`, name: `${name} Power` },
  energyValue: { id: `${device}.energy`, name: `${name} Energy` },
})

/**
 * The solar, grid and battery sources need no `deviceId`, because their live figures come from the
 * balance. The tank has neither a device nor a power value, so its figures are null.
 */
export const sourcesOfHome = (): EnergySource[] => [
  source(
    'roof',
    'Solar Roof',
    ['SOURCE', 'SOLAR'],
    ['solar_power', '#f59e0b'],
    meter('solar-roof', 'Solar Roof'),
  ),
  source('grid', 'Mains', ['SOURCE', 'GRID'], ['electric_bolt', '#6366f1']),
  source('battery', 'Cellar Battery', ['STORAGE', 'BATTERY'], ['battery_5_bar', '#10b981'], {
    capacityKwh: 10,
  }),
  source('tank', 'Hot Water Tank', ['STORAGE', 'WATER_TANK'], ['water_heater', '#0ea5e9'], {
    capacityKwh: 300,
  }),
  source('car', 'Family Car', ['LOAD', 'CAR_CHARGER'], ['ev_station', '#8b5cf6'], {
    ...meter('car-charger', 'Car Charger'),
    deviceId: 'car-charger',
  }),
  source('heating', 'Heat Pump', ['LOAD', 'APPLIANCE'], ['heat_pump', '#ef4444'], {
    ...meter('heat-pump', 'Heat Pump'),
    deviceId: 'heat-pump',
  }),
  source('house', 'Household', ['LOAD', 'HOME_LOAD'], ['home', '#3b82f6'], {
    ...meter('electricity-meter', 'Electricity Meter'),
    deviceId: 'electricity-meter',
  }),
]

/**
 * The two brackets cover the whole day without overlapping. An end is exclusive, so 22:00 already
 * costs 0.148.
 */
export const tariffsOfHome = (): EnergyTariff[] => [
  {
    id: 'day-and-night',
    brackets: [
      { startTime: '06:00', endTime: '22:00', pricePerKwh: 0.219 },
      { startTime: '22:00', endTime: '06:00', pricePerKwh: 0.148 },
    ],
  },
]

/**
 * Each duration fits into its window: washing takes 115 of 240 minutes, and the car 300 of the 480
 * between 22:00 and 06:00.
 */
export const schedulesOfHome = (): EnergySchedule[] => [
  {
    id: 'washing',
    deviceId: 'washing-machine',
    label: 'Washing',
    preferredStart: '11:00',
    preferredEnd: '15:00',
    durationMinutes: 115,
    priority: 8,
  },
  {
    id: 'drying',
    deviceId: 'dryer',
    label: '',
    preferredStart: '12:30',
    preferredEnd: '17:00',
    durationMinutes: 70,
    priority: 5,
  },
  {
    id: 'car',
    deviceId: 'car-charger',
    label: 'Car for the morning',
    preferredStart: '22:00',
    preferredEnd: '06:00',
    durationMinutes: 300,
    priority: 4,
  },
]
