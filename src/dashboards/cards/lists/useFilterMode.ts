import { ref, watch, type Ref } from 'vue'
import type { WidgetConfig } from '../../types'

const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/**
 * Manages the field "Filter by" in the settings of a list card. `settings` has the name of the
 * setting for each filter mode, for example `deviceIds` for `specific`. At first, the field shows
 * the mode whose setting isn't empty. When the user chooses another mode, the settings of all other
 * modes are emptied, because only one filter can be active.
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
