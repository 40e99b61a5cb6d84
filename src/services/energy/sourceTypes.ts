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

/**
 * Returns the label and icon of a type. If this client doesn't know the type, its own name is the
 * label.
 */
export const sourceType = (type: string): SourceType =>
  types[type] ?? { label: type, icon: 'device_hub' }

/** The types for each category. The first one is the default. */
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
