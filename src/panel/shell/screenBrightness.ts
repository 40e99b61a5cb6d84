import { readonly, ref } from 'vue'
import { nativePlugin } from '@/core/shells'

const current = ref(-1)

/** The brightness that was set last, from 0 to 1, or -1 if none was set. */
export const screenBrightness = readonly(current)

/**
 * Sets the brightness of the screen. A browser can't do that, so there the value is only
 * remembered.
 */
export function setScreenBrightness(wanted: number) {
  const level = Math.min(1, Math.max(0, wanted))
  if (Math.abs(level - current.value) < 0.01) return
  current.value = level
  nativePlugin('ScreenBrightness')
    ?.setBrightness({ brightness: level })
    .catch((error) => console.warn('[AutoBrightness] setBrightness failed:', error))
}
