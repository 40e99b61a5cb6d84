import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { copyOf } from '@/core/ownChanges'
import type { FullDeviceClass, IntegrationMapping, Settings } from './deviceClasses'
import { useDeviceClassesStore } from './useDeviceClassesStore'

/** A setting may be typed letter by letter; the hub is asked when the hand rests. */
const REST_MS = 350

/**
 * The class of the device as the hub resolves it for the settings that the form shows: they decide
 * which values there are. `onResolved` runs for each answer to changed settings.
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
  /** What the hub was asked for last; nothing once it had no answer. */
  let asked: Settings | null = null

  const definitions = computed(
    () =>
      new Map(
        (deviceClass.value?.settings ?? deviceClass.value?.settingDefinitions ?? []).map((item) => [
          item.settingKey,
          item,
        ]),
      ),
  )

  /** Answers whether the class is there; a newer question takes the place of an older one. */
  async function resolve(id: string, chosen = settings()): Promise<boolean> {
    const isLatest = latest()
    asked = copyOf(chosen)
    const answer = await store.getFullClass(id, asked)
    if (!isLatest()) return false
    failed.value = !answer
    if (answer) deviceClass.value = answer
    else asked = null
    return Boolean(answer)
  }

  const isOutdated = () =>
    !asked ||
    [...definitions.value.keys()].some(
      (key) => JSON.stringify(asked![key]) !== JSON.stringify(settings()[key]),
    )

  async function reload() {
    store.clearCache()
    if (await resolve(classId())) onResolved()
  }
  let running = Promise.resolve()

  /** Ends when the class fits the settings, or can't be had. */
  function follow(): Promise<void> {
    rest.stop()
    if (classId() && isOutdated()) running = reload()
    return running
  }
  const rest = useTimeoutFn(() => void follow(), REST_MS, { immediate: false })
  watch(settings, () => rest.start(), { deep: true })

  onHubConnect(() => {
    if (failed.value) void follow()
  })

  return {
    deviceClass,
    definitions,
    failed,
    resolve,
    follow,
  }
}

export function mappingsIn(
  { mappings, integrationMappings }: Partial<FullDeviceClass>,
  integrationType: string,
): IntegrationMapping[] {
  return mappings ?? integrationMappings?.[integrationType === 'knx' ? 'knx' : 'matter'] ?? []
}
