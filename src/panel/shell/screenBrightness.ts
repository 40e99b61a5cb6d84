import { readonly, ref } from 'vue'
import { nativePlugin } from '@/core/shells'

const currentBrightness = ref(-1)

/** The brightness that was set last, from 0 to 1, or -1 if none was set. */
export const screenBrightness = readonly(currentBrightness)

/**
 * Sets the brightness of the screen. A browser can't do that, so there the value is only
 * remembered.
 */
export function setScreenBrightness(newBrightness: number) {
  const level = Math.min(1, Math.max(0, newBrightness))
  if (Math.abs(level - currentBrightness.value) < 0.01) return
  currentBrightness.value = level
  nativePlugin('ScreenBrightness')
    ?.setBrightness({ brightness: level })
    .catch((error) => console.warn('[AutoBrightness] setBrightness failed:', error))
}
