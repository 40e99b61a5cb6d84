import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import type { ListedCamera } from '../types'
import { fieldOfCamera } from './cameraForm'

/** How a camera that is a doorphone calls the hub, and how its door is opened. */
export interface CameraSipSettings {
  sip_enabled: boolean
  sip_username: string
  /** Empty leaves it as it is. */
  sip_password: string
  sip_door_open_method: string
  sip_door_open_value: string
  sip_auto_answer: boolean
}

export function doorphoneOf(camera: ListedCamera): CameraSipSettings {
  const text = (name: string & keyof ListedCamera) => String(fieldOfCamera(camera, name) ?? '')
  return {
    sip_enabled: fieldOfCamera(camera, 'sip_enabled') === true,
    sip_username: text('sip_username'),
    sip_password: '',
    sip_door_open_method: text('sip_door_open_method'),
    sip_door_open_value: text('sip_door_open_value'),
    sip_auto_answer: fieldOfCamera(camera, 'sip_auto_answer') === true,
  }
}

/** What the hub keeps is `held`: an empty text is sent where that takes something away. */
export function saveDoorphone(
  cameraId: string,
  settings: CameraSipSettings,
  held: CameraSipSettings,
) {
  const sent = Object.entries(settings).filter(
    ([name, value]) => value !== '' || held[name as keyof CameraSipSettings] !== '',
  )
  return apiSend('PATCH', apiPath`/intercom/cameras/${cameraId}/sip`, Object.fromEntries(sent))
}
