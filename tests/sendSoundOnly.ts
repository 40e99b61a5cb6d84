import type { Route } from '@playwright/test'
import { toWav } from '../hub/media/sound'

/**
 * Responds to the request for a film with a sound. To the page, this is the same as a film whose
 * picture the browser can't decode.
 */
export const sendSoundOnly = (route: Route) =>
  route.fulfill({
    contentType: 'audio/wav',
    body: toWav([{ at: 0, pitch: 0, length: 30, loudness: 0.1 }]),
  })
