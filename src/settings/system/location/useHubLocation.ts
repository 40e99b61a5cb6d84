import { apiSend } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'
import type { PartialPlace } from './usePlacePicker'

export interface HubLocation extends PartialPlace {
  /** The hub finds out by itself where it is. */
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

/** Where the home is: for the sun's times and the weather. */
export function useHubLocation(): SettingsForm<HubLocation> {
  return useSettingsForm({
    initial,
    load: () => readRecord(path, initial),
    save: (location) => apiSend('POST', path, withoutGaps(location)),
    saved: () => 'Hub location saved successfully',
  })
}

/** The fields of the form that are filled in. What else the hub has sent isn't sent back. */
const withoutGaps = (location: HubLocation) =>
  Object.fromEntries(
    Object.entries(location).filter(
      ([name, value]) => name in initial && value !== null && value !== '',
    ),
  )
