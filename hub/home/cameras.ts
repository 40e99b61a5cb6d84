import type { CameraWithSettings } from '@/cameras/settings/types'

const BLUR_MS = 15 * 60_000

/**
 * The cameras at the front door and in the nursery send sound. The garage camera is offline until a
 * user reconnects it.
 */
export const cameras = (): CameraWithSettings[] =>
  [
    camera('front-door-camera', 'Front Door', {
      hasPtz: true,
      hasAudio: true,
      sip_enabled: true,
      sip_username: 'doorbell',
      sip_door_open_method: 'dtmf',
      sip_door_open_value: '#',
      sip_contact_address: 'sip:doorbell@192.168.1.71:5060',
    }),
    camera('garden-camera', 'Garden', {
      privacyBlurActive: true,
      privacyBlurUntil: new Date(Date.now() + BLUR_MS).toISOString(),
    }),
    camera('garage-camera', 'Garage', { connected: false, sip_enabled: true }),
    camera('nursery-camera', 'Nursery', { secret: true, hasAudio: true }),
  ].map((item, index) => ({ ...item, displayOrder: index, hostname: `192.168.1.${71 + index}` }))

/** A camera has the same id as its device. */
const camera = (
  id: string,
  cameraName: string,
  extraFields: Partial<CameraWithSettings>,
): CameraWithSettings => ({
  cameraId: id,
  cameraName,
  integrationId: 'cameras',
  deviceId: id,
  hidden: false,
  secret: false,
  connected: true,
  hasPtz: false,
  hasAudio: false,
  privacyBlurActive: false,
  privacyBlurUntil: null,
  port: 80,
  useHttps: false,
  username: 'admin',
  merge_window_seconds: 60,
  motionDetectionEnabled: true,
  motionRecordingEnabled: true,
  ...extraFields,
})
