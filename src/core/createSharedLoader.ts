import { computed, reactive, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { onHubConnect } from './hubEvents'
import { isRefusedByServer } from './transport'

interface SharedData<T> {
  users: number
  data: T | null
  loading: boolean
  error: string | null
  /**
   * True if the request failed, but the hub didn't refuse it. The data is then loaded again after
   * the reconnect.
   */
  needsRetry: boolean
}

/**
 * Creates a composable for data that several components of a screen show. For each key, the data is
 * loaded once for all components that use it at the same time. When the last of these components is
 * unmounted, the data is dropped.
 */
export function createSharedLoader<T>(read: (key: string) => Promise<T>) {
  const entries = new Map<string, SharedData<T>>()

  async function load(entry: SharedData<T>, key: string) {
    if (entry.loading) return
    entry.loading = true
    entry.error = null
    entry.needsRetry = false
    try {
      entry.data = await read(key)
    } catch (reason) {
      entry.error = (reason as Error).message || 'Failed to load'
      entry.needsRetry = !isRefusedByServer(reason)
    } finally {
      entry.loading = false
    }
  }

  function subscribe(key: string): SharedData<T> {
    const existingEntry = entries.get(key)
    const emptyEntry = { users: 0, data: null, loading: false, error: null, needsRetry: false }
    const entry = existingEntry ?? (reactive(emptyEntry) as SharedData<T>)
    entries.set(key, entry)
    entry.users++
    if (!entry.data) void load(entry, key)
    return entry
  }

  function unsubscribe(entry: SharedData<T>, key: string) {
    entry.users--
    if (entry.users === 0 && entries.get(key) === entry) entries.delete(key)
  }

  onHubConnect(() =>
    entries.forEach((entry, key) => {
      if (entry.needsRetry) void load(entry, key)
    }),
  )

  return (key: MaybeRefOrGetter<string | null | undefined>) => {
    const currentEntry = shallowRef<SharedData<T> | null>(null)
    watch(
      () => toValue(key),
      (newKey, _, onCleanup) => {
        const entry = newKey ? subscribe(newKey) : null
        currentEntry.value = entry
        if (entry) onCleanup(() => unsubscribe(entry, newKey!))
      },
      { immediate: true },
    )
    return reactive({
      data: computed(() => currentEntry.value?.data ?? null),
      loading: computed(() => currentEntry.value?.loading ?? false),
      error: computed(() => currentEntry.value?.error ?? null),
      /**
       * Loads the data again, after a failure or when the user wants the newest. The present data
       * stays on the screen meanwhile.
       */
      async reload() {
        if (currentEntry.value) await load(currentEntry.value, toValue(key)!)
      },
    })
  }
}
