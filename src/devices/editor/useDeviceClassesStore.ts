/*
 * Fetches the list of device classes and derives lookups by integration and category from it,
 * while full classes are fetched on demand and cached by class and settings. Late responses are
 * held back by two guards: `latest` for the list and `cacheVersion` for the cache. The end of a
 * session resets both along with the state, so that data of the old session doesn't reappear.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { latestWins, singleFlight } from '@/core/async'
import { useWebrtcStore } from '@/core/cloud/useWebrtcStore'
import { isCloudMode } from '@/core/runtimeConfig'
import { onSessionEnd } from '@/core/session'
import {
  deviceClassesApi,
  type DeviceClass,
  type FullDeviceClass,
  type Settings,
} from './deviceClasses'

/**
 * The hub's device classes. The list is loaded once. It doesn't contain the values and settings of
 * a class, which `getFullClass` loads.
 */
export const useDeviceClassesStore = defineStore('deviceClasses', () => {
  const deviceClasses = shallowRef<DeviceClass[]>([])
  const loading = ref(false)
  const error = ref<string | null>(null)
  const initialized = ref(false)
  const fullClassCache = shallowReactive(new Map<string, FullDeviceClass>())
  const latest = latestWins()
  /**
   * Increased when the cache is cleared. If it has changed during a request, the response may be
   * outdated and isn't cached.
   */
  let cacheVersion = 0

  const deviceClassByIntegration = computed(() =>
    groupClasses(deviceClasses.value, ({ integrationTypes }) => integrationTypes),
  )
  const deviceClassByCategory = computed(() =>
    groupClasses(deviceClasses.value, ({ category }) => [category || 'Other']),
  )

  const load = singleFlight(async () => {
    // Leaves `initialized` false and `error` unchanged, so a later `initialize` tries again.
    if (isCloudMode() && !useWebrtcStore().connected) {
      console.log('[DeviceClasses] Skipping initialization in cloud mode (not connected to hub)')
      return
    }
    const isLatest = latest()
    loading.value = true
    error.value = null
    try {
      const answer = await deviceClassesApi.getAll()
      if (!isLatest()) return
      deviceClasses.value = answer
      initialized.value = true
      console.log(`[DeviceClasses] Initialized with ${answer.length} device classes`)
    } catch (reason) {
      if (!isLatest()) return
      error.value = (reason as Error).message || 'Failed to load device classes'
      console.error('[DeviceClasses] Initialization failed:', reason)
    } finally {
      // An outdated run must not end the loading state of the run that replaced it.
      if (isLatest()) loading.value = false
    }
  })

  /**
   * Loads the list unless it is already loaded. Never rejects: after a failure, `error` contains
   * the reason.
   */
  async function initialize(): Promise<void> {
    if (!initialized.value) await load()
  }

  /**
   * Loads a class with the values that a device with these settings has. Returns null if the
   * request fails.
   */
  async function getFullClass(
    classId: string,
    settings?: Settings,
  ): Promise<FullDeviceClass | null> {
    // The key depends on the order of the properties: `{a: 1, b: 2}` and `{b: 2, a: 1}` get
    // separate entries. Empty settings also differ from none: `x:{}` and `x`.
    const key = settings ? `${classId}:${JSON.stringify(settings)}` : classId
    const cached = fullClassCache.get(key)
    // Callers with the same key share this object, so they must copy what they want to edit.
    if (cached) return cached
    const version = cacheVersion
    try {
      const fullClass = await deviceClassesApi.getById(classId, settings)
      if (fullClass && version === cacheVersion) fullClassCache.set(key, fullClass)
      return fullClass
    } catch (reason) {
      console.error(`[DeviceClasses] Failed to get full class ${classId}:`, reason)
      return null
    }
  }

  async function validateSettings(classId: string, settings: Settings) {
    try {
      return await deviceClassesApi.validateSettings(classId, settings)
    } catch (reason) {
      console.error(`[DeviceClasses] Failed to validate settings for ${classId}:`, reason)
      // A failed request has the same shape as refused settings, so callers need no error handling
      // of their own.
      return { valid: false, errors: [(reason as Error).message || 'Validation failed'] }
    }
  }

  function clearCache() {
    cacheVersion++
    fullClassCache.clear()
  }

  // `initialized` must be reset first, or `initialize` would do nothing. Dropping the running load
  // makes it start a new request instead of joining the old one. The old list stays visible until
  // the new one arrives.
  async function reload(): Promise<void> {
    initialized.value = false
    clearCache()
    load.drop()
    await initialize()
  }

  onSessionEnd(() => {
    latest.drop()
    load.drop()
    clearCache()
    deviceClasses.value = []
    // Needed here because a dropped load no longer resets `loading` itself.
    loading.value = initialized.value = false
    error.value = null
  })

  return {
    deviceClasses,
    loading,
    error,
    initialized,
    fullClassCache,
    allClasses: computed(() => deviceClasses.value),
    deviceClassByIntegration,
    deviceClassByCategory,
    classesGroupedByCategory: deviceClassByCategory,
    initialize,
    getByIntegration: (type: string) => deviceClassByIntegration.value.get(type) ?? [],
    getByCategory: (category: string) => deviceClassByCategory.value.get(category) ?? [],
    getById: (id: string) => deviceClasses.value.find(({ classId }) => classId === id),
    getFullClass,
    validateSettings,
    clearCache,
    reload,
  }
})

/**
 * Lists a class under each of its names. If A has `knx` and `matter` and B has `knx`, the result
 * is `knx` → A, B and `matter` → A. A class without names appears nowhere.
 */
function groupClasses(classes: DeviceClass[], groupsOf: (item: DeviceClass) => string[]) {
  const groups = new Map<string, DeviceClass[]>()
  for (const item of classes) {
    for (const name of groupsOf(item)) groups.set(name, [...(groups.get(name) ?? []), item])
  }
  return groups
}
