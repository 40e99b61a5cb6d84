import type { Camera } from '../types'

/** A camera as the settings list it. */
export interface ListedCamera extends Camera {
  hostname?: string
  port?: number
  useHttps?: boolean
  username?: string
  /** Only some hubs send it. It is never shown, but goes back with each save. */
  password?: string
  merge_window_seconds?: number
  motionDetectionEnabled?: boolean
  motionRecordingEnabled?: boolean
  stream_profile?: string | null
  rtsp_transport?: string | null
  sip_enabled?: boolean
  sip_username?: string | null
  sip_door_open_method?: string | null
  sip_door_open_value?: string | null
  sip_auto_answer?: boolean
  /** Where its doorphone is registered. */
  sip_contact_address?: string | null
}

/** A camera that answered when the hub called out on the home's network. */
export interface DiscoveredCamera {
  hostname: string
  name?: string
  cameraName?: string
  port?: number
  manufacturer?: string
  model?: string
  serialNumber?: string
}
