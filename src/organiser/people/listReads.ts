import { computed, reactive, ref } from 'vue'
import { latestWins } from '@/core/async'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'

/** Reads whole lists from the hub. Never fails outward: `error` tells, and the caller keeps its list. */
export function listReads() {
  const error = ref<string | null>(null)
  const running = reactive(new Set<string>())
  const reads = new Map<string, ReturnType<typeof latestWins>>()

  function report(what: string, reason: unknown) {
    error.value = (reason as Error).message || `Failed to ${what}`
    console.error(`[PeopleStore] Failed to ${what}:`, reason)
  }

  /** Null when there is no new list: the hub failed, or a later read has the say. */
  async function readList<T extends object>(
    name: string,
    path: string,
    id: string & keyof T,
    defaults: Partial<T>,
  ): Promise<T[] | null> {
    const latest = reads.get(name) ?? latestWins()
    reads.set(name, latest)
    const isLatest = latest()
    running.add(name)
    error.value = null
    try {
      const records = hubList(await apiJson(path), id, defaults)
      return isLatest() ? records : null
    } catch (reason) {
      if (isLatest()) report(`fetch ${name}`, reason)
      return null
    } finally {
      if (isLatest()) running.delete(name)
    }
  }

  onSessionEnd(() => {
    reads.forEach((latest) => latest.drop())
    running.clear()
    error.value = null
  })

  return { error, loading: computed(() => running.size > 0), report, readList }
}
