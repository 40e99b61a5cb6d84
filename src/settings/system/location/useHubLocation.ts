import { apiSend } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'
import type { PartialPlace } from './usePlacePicker'

export interface HubLocation extends PartialPlace {
  /** If true, the hub finds out its location by itself. */
  automatic: boolean
  city: string
  country: string
}

const path = '/system/hub-location'
const initial: HubLocation = {
  automatic: true,
  city: '',
  country: '',
  latitude: null,
  longitude: null,
  elevation: null,
}

/** The home's location, which is needed for sunrise, sunset and the weather. */
export function useHubLocation(): SettingsForm<HubLocation> {
  return useSettingsForm({
    initial,
    load: () => readRecord(path, initial),
    save: (location) => apiSend('POST', path, filledFields(location)),
    successText: () => 'Hub location saved successfully',
  })
}

/**
 * Returns the fields to save. It leaves out empty ones, and fields of the hub's record that this
 * form doesn't have.
 */
const filledFields = (location: HubLocation) =>
  Object.fromEntries(
    Object.entries(location).filter(
      ([name, value]) => name in initial && value !== null && value !== '',
    ),
  )
