import { computed, reactive, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { onHubConnect } from './hubEvents'
import { isUnanswered } from './transport'

interface Read<T> {
  users: number
  data: T | null
  loading: boolean
  error: string | null
  /** The hub had no answer. */
  isMissed: boolean
}

/**
 * For what many parts of one screen show: the composable that this makes asks the hub once a key,
 * for all who show it at the same time, and forgets the answer with the last of them.
 */
export function sharedRead<T>(read: (key: string) => Promise<T>) {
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
      entry.isMissed = isUnanswered(reason)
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
      /** Asks again: after a failure, or when people want the newest. What is shown stays meanwhile. */
      async reload() {
        if (shown.value) await load(shown.value, toValue(key)!)
      },
    })
  }
}
