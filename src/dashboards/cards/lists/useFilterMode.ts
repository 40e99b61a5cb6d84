import { ref, watch, type Ref } from 'vue'
import type { WidgetConfig } from '../../types'

const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/**
 * The choice by what a list card is filtered. `settings` has the setting for each mode. Only one of
 * them can filter the list: the first that is set determines the mode, and choosing a mode clears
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
