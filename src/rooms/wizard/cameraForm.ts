/*
 * Prepares the form for a new camera and sends it to the hub. The form starts with defaults, and
 * the same object later is the body of both the test request and the request that adds the camera.
 * Its field names are therefore part of what the hub receives and can't be renamed here alone.
 */
import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiSend } from '@/core/transport'
import type { Integration } from '@/devices/model/types'

/** A new camera, as the hub takes it. */
export interface CameraForm {
  name: string
  hostname: string
  port: number | null
  use_https: boolean
  username: string
  password: string
  motion_event_merge_window_seconds: number
  motionDetectionEnabled: boolean
  motionRecordingEnabled: boolean
  secret: boolean
}

/** An integration's default that is empty or 0 counts as none. */
export function cameraFormOf({ config }: Pick<Integration, 'config'>): CameraForm {
  // Without a config this gives `undefined`, so the fallbacks below apply.
  const given = (name: string) => config?.[`default_${name}`]
  return {
    name: '',
    hostname: '',
    port: 80,
    use_https: false,
    username: String(given('username') || 'admin'),
    password: String(given('password') || getRuntimeConfig().cameraPassword || ''),
    motion_event_merge_window_seconds: Number(given('motion_event_merge_window_seconds')) || 60,
    motionDetectionEnabled: false,
    motionRecordingEnabled: false,
    secret: false,
  }
}

/**
 * Port 0 counts as missing, just like `null`.
 */
export const isComplete = ({ name, hostname, port }: CameraForm) =>
  Boolean(name && hostname && port)

/**
 * Works for an unfinished form, too: a missing host becomes three dots, a missing port nothing.
 */
export const cameraAddress = ({ use_https, hostname, port }: CameraForm) =>
  `${use_https ? 'https' : 'http'}://${hostname || '...'}:${port ?? ''}`

export const testCamera = (integrationId: string, form: CameraForm) =>
  apiSend('POST', apiPath`/integrations/${integrationId}/cameras/test`, form)

/** Answers the camera as the hub has added it. */
export async function addCamera(integrationId: string, form: CameraForm): Promise<object | null> {
  const answer = await apiSend<{ data?: object } | null>(
    'POST',
    apiPath`/integrations/${integrationId}/cameras`,
    form,
  )
  // The camera may be wrapped in `data` or be the answer itself. An empty answer gives null.
  return answer?.data ?? answer
}
