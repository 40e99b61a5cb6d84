import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiSend } from '@/core/transport'
import { readStoredSettings } from './storedSettings'

/** Defaults for new cameras, and settings that apply to all cameras. */
export interface CameraIntegrationSettings {
  default_username: string
  default_password: string
  default_motion_event_merge_window_seconds: number
  /** The storage limit for each camera's recordings. 0 means no limit. */
  max_storage_gb: number | null
  recording_retention_days: number | null
  snapshot_refresh_rate_seconds: number
}

export const initialSettings = (): CameraIntegrationSettings => ({
  default_username: 'admin',
  default_password: getRuntimeConfig().cameraPassword ?? '',
  default_motion_event_merge_window_seconds: 60,
  max_storage_gb: 0,
  recording_retention_days: 30,
  snapshot_refresh_rate_seconds: 5,
})

const pathOf = (integrationId: string) => apiPath`/integrations/${integrationId}/camera-settings`

/** Loads the settings. Values that are empty or 0 on the hub are replaced by the defaults. */
export async function readCameraSettings(integrationId: string) {
  const initial = initialSettings()
  const stored = await readStoredSettings(pathOf(integrationId), initial)
  const entries = Object.entries(initial).map(([name, fallback]) => [
    name,
    stored[name as keyof CameraIntegrationSettings] || fallback,
  ])
  return Object.fromEntries(entries) as CameraIntegrationSettings
}

export const saveCameraSettings = (integrationId: string, settings: CameraIntegrationSettings) =>
  apiSend('PUT', pathOf(integrationId), settings)
