import type { Camera } from '../types'

/** A camera, with the fields that only its settings need. */
export interface CameraWithSettings extends Camera {
  hostname?: string
  port?: number
  useHttps?: boolean
  username?: string
  /** Only some hubs send the password. The app never shows it, but sends it back with each save. */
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
  /** The SIP address at which the doorphone is registered. */
  sip_contact_address?: string | null
}

/** A camera that the hub has found on the home's network. */
export interface DiscoveredCamera {
  hostname: string
  name?: string
  cameraName?: string
  port?: number
  manufacturer?: string
  model?: string
  serialNumber?: string
}
