import { onScopeDispose, watch } from 'vue'
import { screenBrightness, setScreenBrightness } from './screenBrightness'

/**
 * Values of the light sensor, in lux. At `DARK` and below, the screen has its lowest brightness,
 * and at `BRIGHT` and above its highest.
 */
const DARK = 5
const BRIGHT = 500
/** Wait before following the sensor, so that a passing shadow doesn't change the brightness. */
const SENSOR_DELAY_MS = 2000

export interface BrightnessSettings {
  autoBrightness: boolean
  /** Percent. */
  brightnessIdle: number
  brightnessActive: number
}

/** Returns the screen's brightness, from 0 to 1. */
function levelFor(
  ambientLight: number | undefined,
  isIdle: boolean,
  { autoBrightness, brightnessIdle, brightnessActive }: BrightnessSettings,
): number {
  const [idle, active] = [brightnessIdle / 100, brightnessActive / 100]
  if (isIdle) return idle
  if (!autoBrightness || ambientLight === undefined) return active
  const lightShare = Math.min(1, Math.max(0, (ambientLight - DARK) / (BRIGHT - DARK)))
  return idle + lightShare * (active - idle)
}

/**
 * Adapts the screen's brightness to the light in the room, and dims it while the panel is asleep.
 */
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
    timer = setTimeout(update, SENSOR_DELAY_MS)
  })
  onScopeDispose(() => clearTimeout(timer))

  return { currentBrightness: screenBrightness, update }
}
