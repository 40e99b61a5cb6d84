/*
 * Loads and saves the weather settings through the shared settings form. The coordinates are null
 * until a place is set.
 */
import { apiSend } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'

export interface WeatherSettings {
  city: string
  /** ISO code. */
  country: string
  lat: number | null
  lon: number | null
  units: 'metric' | 'imperial'
}

const path = '/weather/settings'
const initial: WeatherSettings = { city: '', country: '', lat: null, lon: null, units: 'metric' }

/** The place for the weather report, and its units. */
export function useWeatherSettings(): SettingsForm<WeatherSettings> {
  return useSettingsForm({
    initial,
    load: () => readRecord(path, initial),
    async save({ city, country, lat, lon, units }) {
      // Thrown before the request, so the hub keeps its settings if the city is empty.
      if (!city) throw new Error('City is required')
      // Only these five fields are sent, even if the hub's record has more.
      await apiSend('POST', path, { city, country, lat, lon, units } satisfies WeatherSettings)
    },
    successText: () => 'Weather settings saved successfully',
  })
}
