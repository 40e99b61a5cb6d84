import { onScopeDispose, watch } from 'vue'
import { screenBrightness, setScreenBrightness } from './screenBrightness'

/** In the light sensor's own measure: below it is dark, above it as bright as a screen can follow. */
const DARK = 5
const BRIGHT = 500
/** A shadow that passes isn't followed. */
const SETTLE_MS = 2000

export interface BrightnessSettings {
  autoBrightness: boolean
  /** Percent. */
  brightnessIdle: number
  brightnessActive: number
}

/** From 0 to 1. */
function levelFor(
  light: number | undefined,
  isIdle: boolean,
  { autoBrightness, brightnessIdle, brightnessActive }: BrightnessSettings,
): number {
  const [idle, active] = [brightnessIdle / 100, brightnessActive / 100]
  if (isIdle) return idle
  if (!autoBrightness || light === undefined) return active
  const share = Math.min(1, Math.max(0, (light - DARK) / (BRIGHT - DARK)))
  return idle + share * (active - idle)
}

/** Keeps the screen as bright as the room and the hour ask for. */
export function useAutoBrightness(
  ambientLight: () => number | undefined,
  isIdle: () => boolean,
  settings: () => BrightnessSettings,
) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const update = () => setScreenBrightness(levelFor(ambientLight(), isIdle(), settings()))

  watch([isIdle, () => Object.values(settings()).join()], update)
  watch(ambientLight, () => {
    clearTimeout(timer)
    timer = setTimeout(update, SETTLE_MS)
  })
  onScopeDispose(() => clearTimeout(timer))

  return { currentBrightness: screenBrightness, update }
}
