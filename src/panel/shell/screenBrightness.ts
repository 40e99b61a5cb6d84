import { readonly, ref } from 'vue'
import { nativePlugin } from '@/core/shells'

const current = ref(-1)

/** From 0 to 1, as it was last set; -1 until then. */
export const screenBrightness = readonly(current)

/** A browser has no say in this: there the level is only remembered. */
export function setScreenBrightness(wanted: number) {
  const level = Math.min(1, Math.max(0, wanted))
  if (Math.abs(level - current.value) < 0.01) return
  current.value = level
  nativePlugin('ScreenBrightness')
    ?.setBrightness({ brightness: level })
    .catch((error) => console.warn('[AutoBrightness] setBrightness failed:', error))
}
