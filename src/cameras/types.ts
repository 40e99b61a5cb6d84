import type { Device } from '@/devices/model/types'

/** A camera as the hub describes it. Its records are kept as they came, with all their fields. */
export interface Camera {
  cameraId: string
  cameraName: string
  integrationId?: string | null
  integration_id?: string | null
  /** The device whose values tell of motion. */
  deviceId?: string | null
  displayOrder?: number | null
  /** Shown to administrators only. */
  hidden?: boolean
  /** Shown to nobody until the PIN was given. */
  secret?: boolean
  connected?: boolean
  hasPtz?: boolean
  has_ptz?: boolean
  ptzServiceUrl?: string | null
  ptz_service_url?: string | null
  hasAudio?: boolean
  has_audio?: boolean
  privacyBlurActive?: boolean
  privacyBlurUntil?: string | null
}

export type CameraOrderEntry = Required<Pick<Camera, 'cameraId' | 'secret'>> & {
  displayOrder: number
}

/** A direction for a camera's motors: right, up and closer are positive, each from -1 to 1. */
export interface PtzMove {
  x: number
  y: number
  zoom: number
}

export const canMove = (camera: Camera | undefined) => Boolean(camera?.hasPtz || camera?.has_ptz)
export const canHear = (camera: Camera | undefined) =>
  Boolean(camera?.hasAudio || camera?.has_audio)

/** The camera behind a device of the home, if its record names one. */
export function cameraIdOf(device: Device): string | undefined {
  const { camera, endpoint } = device as {
    camera?: { id?: string } | null
    endpoint?: { protocolEndpointId?: string } | null
  }
  return camera?.id ?? endpoint?.protocolEndpointId
}
