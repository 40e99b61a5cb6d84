/* Power is in watts, energy in kWh. */

export type PriceProvider = 'MANUAL' | 'ENTSOE' | 'TIBBER' | 'CUSTOM_API'
export type OptimizationMode = 'MINIMIZE_COST' | 'MAXIMIZE_SELF_CONSUMPTION' | 'BALANCED'

export interface EnergyConfig {
  enabled: boolean
  currency: string
  priceProvider: PriceProvider
  priceApiKey?: string
  priceApiUrl?: string
  optimizationMode: OptimizationMode
  geminiEnabled: boolean
  locationLatitude: number | null
  locationLongitude: number | null
}

export type SourceCategory = 'SOURCE' | 'STORAGE' | 'LOAD'

/** A link from a source to a device value. */
interface ValueLink {
  id: string
  name: string
}

export interface EnergySource {
  id: string
  name: string
  category: SourceCategory
  sourceType: string
  /** `#rrggbb` */
  color: string
  icon: string
  powerValue?: ValueLink | null
  energyValue?: ValueLink | null
  deviceId: string | null
  device?: { deviceName: string } | null
  /** In kWh, or in litres for a water tank. */
  capacityKwh: number | null
  enabled: boolean
}

/** The fields of a source in a request. For a linked value, only the id is sent. */
export interface SourceBody {
  name: string
  category: SourceCategory
  sourceType: string
  color: string
  powerValueId: string | null
  energyValueId: string | null
  deviceId: string | null
  capacityKwh: number | null
  enabled: boolean
}

export interface LiveSource extends EnergySource {
  currentPowerW: number | null
  todayEnergyKwh: number | null
}

export interface PowerFlow {
  solarPowerW: number
  /** Negative while power is sold. */
  gridPowerW: number
  /** Positive while the battery charges. */
  batteryPowerW: number
  homePowerW: number
  sources: LiveSource[]
}

export interface EnergySummary {
  /** A day, such as `2026-03-05`. In the summaries of a year it is a month, such as `2026-03`. */
  date: string
  solarGeneratedKwh: number
  gridImportedKwh: number
  batteryDischargedKwh: number
  /** The share of the solar energy that the home has used itself, in percent. */
  selfConsumptionPct: number
  costEstimate: number
  currency: string
}

export interface EnergyPrice {
  /** The start of the hour for which the price applies. */
  timestamp: string
  pricePerKwh: number
  currency: string
}

export interface TariffBracket {
  startTime: string
  endTime: string
  /** An empty string if no price was entered. */
  pricePerKwh: number | ''
}

export interface EnergyTariff {
  id: string
  brackets: TariffBracket[]
}

export interface EnergySchedule {
  id: string
  deviceId: string
  device?: { deviceName: string; icon: string | null } | null
  label: string
  preferredStart: string | null
  preferredEnd: string | null
  durationMinutes: number | null
  priority: number
}

export type ScheduleBody = Omit<EnergySchedule, 'id' | 'device'>

export interface OptimizationSuggestion {
  id: string
  category: string
  priority: string
  title: string
  description: string
  savingsEstimate: string
}
