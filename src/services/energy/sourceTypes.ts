import type { SourceCategory } from './types'

interface SourceType {
  label: string
  icon: string
}

const types: Record<string, SourceType> = {
  SOLAR: { label: 'Solar', icon: 'wb_sunny' },
  GRID: { label: 'Grid', icon: 'electric_bolt' },
  INVERTER: { label: 'Inverter', icon: 'settings_input_component' },
  GENERATOR: { label: 'Generator', icon: 'bolt' },
  CUSTOM: { label: 'Custom', icon: 'device_hub' },
  BATTERY: { label: 'Battery', icon: 'battery_charging_full' },
  WATER_TANK: { label: 'Water Tank', icon: 'water_full' },
  HOME_LOAD: { label: 'Home Load', icon: 'home' },
  CAR_CHARGER: { label: 'EV Charger', icon: 'ev_station' },
  APPLIANCE: { label: 'Appliance', icon: 'kitchen' },
}

/** A type that this client doesn't know yet is shown by its own name. */
export const sourceType = (type: string): SourceType =>
  types[type] ?? { label: type, icon: 'device_hub' }

/** What a source of each category can be; a new one begins as the first. */
export const categoryTypes: Record<SourceCategory, string[]> = {
  SOURCE: ['SOLAR', 'GRID', 'INVERTER', 'GENERATOR', 'CUSTOM'],
  STORAGE: ['BATTERY', 'WATER_TANK'],
  LOAD: ['HOME_LOAD', 'CAR_CHARGER', 'APPLIANCE'],
}

export const categories: { value: SourceCategory; label: string; icon: string }[] = [
  { value: 'SOURCE', label: 'Source', icon: 'solar_power' },
  { value: 'STORAGE', label: 'Storage', icon: 'battery_charging_full' },
  { value: 'LOAD', label: 'Load', icon: 'power' },
]
