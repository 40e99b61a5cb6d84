import { ref, watch } from 'vue'
import { copyOf } from '@/core/ownChanges'
import type { WidgetConfig } from '../types'

/**
 * What a settings form edits: a copy of the stored settings over the form's own defaults, made anew
 * when they are replaced. The stored object itself is live and must not be touched.
 */
export function useLocalConfig(config: () => WidgetConfig, defaults: WidgetConfig = {}) {
  const copy = () => ({ ...defaults, ...copyOf(config() ?? {}) })
  const localConfig = ref<WidgetConfig>(copy())
  watch(config, () => (localConfig.value = copy()), { deep: true })
  return localConfig
}
