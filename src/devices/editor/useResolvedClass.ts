import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { copyOf } from '@/core/mergeOwnChanges'
import type { FullDeviceClass, IntegrationMapping, Settings } from './deviceClasses'
import { useDeviceClassesStore } from './useDeviceClassesStore'

/** Wait until the user has stopped typing before the class is requested for the new settings. */
const DEBOUNCE_MS = 350

/**
 * Loads the device's class for the settings in the form, and loads it again after the user has
 * changed a setting, because the settings decide which values the device has. `onResolved` is
 * called after each reload.
 */
export function useResolvedClass(
  classId: () => string,
  settings: () => Settings,
  onResolved: () => void,
) {
  const store = useDeviceClassesStore()
  const deviceClass = shallowRef<FullDeviceClass | null>(null)
  const failed = ref(false)
  const latest = latestWins()
  /**
   * The settings of the last request. Null if the request failed, so that `reloadIfChanged` repeats
   * it.
   */
  let requestedSettings: Settings | null = null

  const definitions = computed(
    () =>
      new Map(
        (deviceClass.value?.settings ?? deviceClass.value?.settingDefinitions ?? []).map((item) => [
          item.settingKey,
          item,
        ]),
      ),
  )

  /**
   * Loads the class. Returns false if the request failed or a newer request has been sent
   * meanwhile.
   */
  async function loadClass(id: string, chosenSettings = settings()): Promise<boolean> {
    const isLatest = latest()
    // Otherwise the old class would be loaded again, and replace the one that was just chosen.
    debounce.stop()
    requestedSettings = copyOf(chosenSettings)
    const answer = await store.getFullClass(id, requestedSettings)
    if (!isLatest()) return false
    failed.value = !answer
    if (answer) deviceClass.value = answer
    else requestedSettings = null
    return Boolean(answer)
  }

  const isOutdated = () =>
    !requestedSettings ||
    [...definitions.value.keys()].some(
      (key) => JSON.stringify(requestedSettings![key]) !== JSON.stringify(settings()[key]),
    )

  async function reload() {
    store.clearCache()
    if (await loadClass(classId())) onResolved()
  }
  let runningReload = Promise.resolve()

  /**
   * Reloads the class if settings have changed since the last request. Resolves after the reload,
   * even if it has failed.
   */
  function reloadIfChanged(): Promise<void> {
    if (classId() && isOutdated()) runningReload = reload()
    return runningReload
  }
  const debounce = useTimeoutFn(() => void reloadIfChanged(), DEBOUNCE_MS, { immediate: false })
  watch(settings, () => debounce.start(), { deep: true })

  onHubConnect(() => {
    if (failed.value) void reloadIfChanged()
  })

  return {
    deviceClass,
    definitions,
    failed,
    loadClass,
    reloadIfChanged,
  }
}

export function mappingsIn(
  { mappings, integrationMappings }: Partial<FullDeviceClass>,
  integrationType: string,
): IntegrationMapping[] {
  return mappings ?? integrationMappings?.[integrationType === 'knx' ? 'knx' : 'matter'] ?? []
}
