import type { Device } from '@/devices/model/types'

/** A camera, as the hub describes it. */
export interface Camera {
  cameraId: string
  cameraName: string
  integrationId?: string | null
  integration_id?: string | null
  /** The device whose values report motion at this camera. */
  deviceId?: string | null
  displayOrder?: number | null
  /** Shown to administrators only. */
  hidden?: boolean
  /** Only shown after the PIN was entered. */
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

/**
 * How a camera's motors should move. Each value is a speed from -1 to 1. Positive values turn the
 * camera right and up, and zoom in.
 */
export interface PtzMove {
  x: number
  y: number
  zoom: number
}

export const supportsPtz = (camera: Camera | undefined) =>
  Boolean(camera?.hasPtz || camera?.has_ptz)
export const supportsAudio = (camera: Camera | undefined) =>
  Boolean(camera?.hasAudio || camera?.has_audio)

/** Returns the id of the camera that a device belongs to, if the device's record names one. */
export function cameraIdOf(device: Device): string | undefined {
  const { camera, endpoint } = device as {
    camera?: { id?: string } | null
    endpoint?: { protocolEndpointId?: string } | null
  }
  return camera?.id ?? endpoint?.protocolEndpointId
}
