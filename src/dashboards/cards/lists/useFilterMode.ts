import { ref, watch, type Ref } from 'vue'
import type { WidgetConfig } from '../../types'

const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/**
 * Manages the field "Filter by" in the settings of a list card. `settings` has the setting that
 * each mode edits: the mode `type` edits `bridgeDeviceTypes`, for example. Only one mode can be active.
 * At first it is the one whose setting isn't empty. Choosing another mode clears the settings of
 * the others.
 */
export function useFilterMode<N extends string, M extends string>(
  localConfig: Ref<WidgetConfig>,
  modeWithoutFilter: N,
  settings: Record<M, string>,
) {
  const entries = Object.entries(settings) as [M, string][]
  const mode = ref(modeWithoutFilter) as Ref<N | M>
  watch(
    localConfig,
    (config) =>
      (mode.value = entries.find(([, key]) => isSet(config[key]))?.[0] ?? modeWithoutFilter),
    { immediate: true },
  )

  function choose(newMode: N | M) {
    mode.value = newMode
    for (const [otherMode, key] of entries) {
      const value = localConfig.value[key]
      if (otherMode !== newMode && isSet(value))
        localConfig.value[key] = Array.isArray(value) ? [] : ''
    }
  }

  return { mode, choose }
}
