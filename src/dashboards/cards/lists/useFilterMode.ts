import { ref, watch, type Ref } from 'vue'
import type { WidgetConfig } from '../../types'

const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/**
 * Manages the field "Filter by" in the settings of a list card. `settings` has the setting that
 * each mode edits: the mode `type` edits `deviceTypes`, for example. Only one mode can be active.
 * At first it is the one whose setting isn't empty. Choosing another mode clears the settings of
 * the others.
 */
export function useFilterMode<N extends string, M extends string>(
  localConfig: Ref<WidgetConfig>,
  none: N,
  settings: Record<M, string>,
) {
  const entries = Object.entries(settings) as [M, string][]
  const mode = ref(none) as Ref<N | M>
  watch(
    localConfig,
    (config) => (mode.value = entries.find(([, key]) => isSet(config[key]))?.[0] ?? none),
    { immediate: true },
  )

  function choose(next: N | M) {
    mode.value = next
    for (const [owner, key] of entries) {
      const value = localConfig.value[key]
      if (owner !== next && isSet(value)) localConfig.value[key] = Array.isArray(value) ? [] : ''
    }
  }

  return { mode, choose }
}
