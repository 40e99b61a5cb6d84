import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiSend } from '@/core/transport'
import type { Integration } from '@/devices/model/types'
import type { Camera } from '../../types'
import type { DiscoveredCamera, CameraWithSettings } from '../types'

/** A camera's fields, as the hub expects them. */
export interface CameraForm {
  name: string
  hostname: string
  port: number | null
  use_https: boolean
  username: string
  /** Empty for an existing camera, unless the user types a new password. */
  password: string
  motion_event_merge_window_seconds: number
  motionDetectionEnabled: boolean
  motionRecordingEnabled: boolean
  secret: boolean
}

/** For how many seconds motion events are merged into one recording. */
export const mergeWindows = [
  { value: 10, label: '10 seconds' },
  { value: 30, label: '30 seconds' },
  { value: 60, label: '1 minute' },
  { value: 120, label: '2 minutes' },
  { value: 300, label: '5 minutes' },
]

/**
 * Returns the form for a new camera, with the defaults of the integration. Defaults that are empty
 * or 0 are ignored.
 */
export function formOfNewCamera(
  { config }: Pick<Integration, 'config'>,
  discoveredCamera?: DiscoveredCamera,
): CameraForm {
  const defaultOf = (name: string) => config?.[`default_${name}`]
  return {
    name: discoveredCamera
      ? discoveredCamera.name ||
        discoveredCamera.cameraName ||
        discoveredCamera.hostname ||
        'Unknown Camera'
      : '',
    hostname: discoveredCamera?.hostname ?? '',
    port: discoveredCamera?.port ?? 80,
    use_https: false,
    username: String(defaultOf('username') || 'admin'),
    password: String(defaultOf('password') || getRuntimeConfig().cameraPassword || ''),
    motion_event_merge_window_seconds: Number(defaultOf('motion_event_merge_window_seconds')) || 60,
    motionDetectionEnabled: false,
    motionRecordingEnabled: false,
    secret: false,
  }
}

export const formOfCamera = (camera: CameraWithSettings): CameraForm => ({
  name: camera.cameraName,
  hostname: camera.hostname ?? '',
  port: camera.port ?? null,
  use_https: camera.useHttps ?? false,
  username: camera.username ?? '',
  password: '',
  motion_event_merge_window_seconds: camera.merge_window_seconds ?? 60,
  motionDetectionEnabled: camera.motionDetectionEnabled ?? false,
  motionRecordingEnabled: camera.motionRecordingEnabled ?? false,
  secret: camera.secret ?? false,
})

/**
 * Returns the form with the password to send. If the user hasn't typed a password, the one in the
 * hub's record is sent.
 */
export const withPassword = (form: CameraForm, stored?: string): CameraForm => ({
  ...form,
  password: form.password || stored || '',
})

export const isComplete = ({ name, hostname, port }: CameraForm) =>
  Boolean(name && hostname && port)

export const cameraAddress = ({ use_https, hostname, port }: CameraForm) =>
  `${use_https ? 'https' : 'http'}://${hostname || '...'}:${port ?? ''}`

export const testCamera = (integrationId: string, form: CameraForm) =>
  apiSend('POST', apiPath`/integrations/${integrationId}/cameras/test`, form)

/** Adds a camera, and returns the hub's record of it. */
export async function addCamera(
  integrationId: string,
  form: CameraForm,
): Promise<Partial<Camera> | null> {
  const answer = await apiSend<(Partial<Camera> & { data?: Partial<Camera> }) | null>(
    'POST',
    apiPath`/integrations/${integrationId}/cameras`,
    form,
  )
  return answer?.data ?? answer
}

export const changeCamera = (cameraId: string, form: CameraForm) =>
  apiSend('PUT', apiPath`/cameras/${cameraId}`, form)

/**
 * Returns a field of a camera. Some hubs write its name as `sip_enabled`, others as `sipEnabled`.
 */
export function fieldOfCamera(
  camera: CameraWithSettings,
  name: string & keyof CameraWithSettings,
): unknown {
  const camelCaseName = name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
  return camera[name] ?? (camera as unknown as Record<string, unknown>)[camelCaseName]
}
