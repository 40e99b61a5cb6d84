import type { Camera } from '@/cameras/types'

const BLUR_MS = 15 * 60_000

/** Front door and nursery send sound; the garage is out of reach until someone reconnects it. */
export const cameras = (): Camera[] =>
  [
    camera('front-door-camera', 'Front Door', { hasPtz: true, hasAudio: true }),
    camera('garden-camera', 'Garden', {
      privacyBlurActive: true,
      privacyBlurUntil: new Date(Date.now() + BLUR_MS).toISOString(),
    }),
    camera('garage-camera', 'Garage', { connected: false }),
    camera('nursery-camera', 'Nursery', { secret: true, hasAudio: true }),
  ].map((item, displayOrder) => ({ ...item, displayOrder }))

/** Camera and device bear the same id. */
const camera = (id: string, cameraName: string, about: Partial<Camera>): Camera => ({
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
  ...about,
})
