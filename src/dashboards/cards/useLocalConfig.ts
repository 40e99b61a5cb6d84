import { ref, watch } from 'vue'
import { copyOf } from '@/core/mergeOwnChanges'
import type { WidgetConfig } from '../types'

/**
 * Returns a copy of the stored settings for a form to edit, because the stored object itself must
 * not be changed. `defaults` has the values of settings that aren't stored. When the stored
 * settings change, the form gets a new copy.
 */
export function useLocalConfig(config: () => WidgetConfig, defaults: WidgetConfig = {}) {
  const copy = () => ({ ...defaults, ...copyOf(config() ?? {}) })
  const localConfig = ref<WidgetConfig>(copy())
  watch(config, () => (localConfig.value = copy()), { deep: true })
  return localConfig
}
