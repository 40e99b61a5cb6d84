import { computed, reactive, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { onHubConnect } from './hubEvents'
import { isHubUnavailable } from './transport'

interface Read<T> {
  users: number
  data: T | null
  loading: boolean
  error: string | null
  /** The hub could not be reached, so the data is loaded again after the reconnect. */
  isMissed: boolean
}

/**
 * Creates a composable for data that several components of a screen show. For each key, the data is
 * loaded once for all components that use it at the same time. When the last of these components is
 * unmounted, the data is dropped.
 */
export function createSharedLoader<T>(read: (key: string) => Promise<T>) {
  const reads = new Map<string, Read<T>>()

  async function load(entry: Read<T>, key: string) {
    if (entry.loading) return
    entry.loading = true
    entry.error = null
    entry.isMissed = false
    try {
      entry.data = await read(key)
    } catch (reason) {
      entry.error = (reason as Error).message || 'Failed to load'
      entry.isMissed = isHubUnavailable(reason)
    } finally {
      entry.loading = false
    }
  }

  function join(key: string): Read<T> {
    const known = reads.get(key)
    const untouched = { users: 0, data: null, loading: false, error: null, isMissed: false }
    const entry = known ?? (reactive(untouched) as Read<T>)
    reads.set(key, entry)
    entry.users++
    if (!entry.data) void load(entry, key)
    return entry
  }

  function leave(entry: Read<T>, key: string) {
    entry.users--
    if (entry.users === 0 && reads.get(key) === entry) reads.delete(key)
  }

  onHubConnect(() =>
    reads.forEach((entry, key) => {
      if (entry.isMissed) void load(entry, key)
    }),
  )

  return (key: MaybeRefOrGetter<string | null | undefined>) => {
    const shown = shallowRef<Read<T> | null>(null)
    watch(
      () => toValue(key),
      (now, _, onCleanup) => {
        const entry = now ? join(now) : null
        shown.value = entry
        if (entry) onCleanup(() => leave(entry, now!))
      },
      { immediate: true },
    )
    return reactive({
      data: computed(() => shown.value?.data ?? null),
      loading: computed(() => shown.value?.loading ?? false),
      error: computed(() => shown.value?.error ?? null),
      /**
       * Loads the data again, after a failure or when the user wants the newest. The present data
       * stays on the screen meanwhile.
       */
      async reload() {
        if (shown.value) await load(shown.value, toValue(key)!)
      },
    })
  }
}
