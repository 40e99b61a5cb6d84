import { ref, watch, type Ref } from 'vue'
import { copyOf } from '@/core/mergeOwnChanges'
import { fillDefaults } from '@/core/parseRecords'
import type { WidgetConfig } from '../types'

/**
 * Returns a copy of the stored settings for a form to edit, because the stored object itself must
 * not be changed. If a setting isn't stored, or has another type than in `defaults`, the copy has
 * its default. So a field can use it directly: `v-model="localConfig.showDate"`. When the stored
 * settings change, the form gets a new copy.
 */
export function useLocalConfig<T extends WidgetConfig>(
  config: () => WidgetConfig,
  defaults = {} as T,
): Ref<T & WidgetConfig> {
  const copy = () => fillDefaults<WidgetConfig>(copyOf(config() ?? {}), defaults) as T
  const localConfig = ref(copy()) as Ref<T>
  watch(config, () => (localConfig.value = copy()), { deep: true })
  return localConfig
}
