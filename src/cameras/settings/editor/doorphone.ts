import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import type { CameraWithSettings } from '../types'
import { fieldOfCamera } from './cameraForm'

/** How a doorphone signs in to the hub to make calls, and how its door is opened. */
export interface CameraSipSettings {
  sip_enabled: boolean
  sip_username: string
  /** If empty, the hub keeps the stored password. */
  sip_password: string
  sip_door_open_method: string
  sip_door_open_value: string
  sip_auto_answer: boolean
}

export function doorphoneSettingsOf(camera: CameraWithSettings): CameraSipSettings {
  const text = (name: string & keyof CameraWithSettings) =>
    String(fieldOfCamera(camera, name) ?? '')
  return {
    sip_enabled: fieldOfCamera(camera, 'sip_enabled') === true,
    sip_username: text('sip_username'),
    sip_password: '',
    sip_door_open_method: text('sip_door_open_method'),
    sip_door_open_value: text('sip_door_open_value'),
    sip_auto_answer: fieldOfCamera(camera, 'sip_auto_answer') === true,
  }
}

/**
 * Saves the doorphone's settings. `stored` is what the hub has stored. An empty text is only sent
 * if it clears a stored value.
 */
export function saveDoorphone(
  cameraId: string,
  settings: CameraSipSettings,
  stored: CameraSipSettings,
) {
  const sent = Object.entries(settings).filter(
    ([name, value]) => value !== '' || stored[name as keyof CameraSipSettings] !== '',
  )
  return apiSend('PATCH', apiPath`/intercom/cameras/${cameraId}/sip`, Object.fromEntries(sent))
}
