import { ref, type Ref } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { heldIn } from '@/core/ownChanges'
import { onSessionEnd } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'

type Method = 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** What alarms, timers and reminders have in common: a list that the hub keeps and changes. */
export function hubRecords<T extends { id: string }>(kind: string, defaults: Partial<T>) {
  const records = ref([]) as Ref<T[]>
  const loading = ref(false)
  const error = ref<string | null>(null)
  let session = 0
  let changes = 0
  /** Somebody has asked for the list: from then on it follows the hub. */
  let isWanted = false

  const read = async (path = `/${kind}`) => hubList((await apiJson(path)) ?? [], 'id', defaults)

  /** Never fails: `error` tells, and the list stays as it was. */
  async function load(path = `/${kind}`, take = (answer: T[]) => answer): Promise<void> {
    const mine = session
    loading.value = true
    error.value = null
    isWanted = true
    try {
      const answer = await read(path)
      if (mine === session) records.value = take(answer)
    } catch (reason) {
      if (mine !== session) return
      error.value = (reason as Error).message || `Failed to load ${kind}`
    } finally {
      if (mine === session) loading.value = false
    }
  }

  /** Takes over what others have changed, without a word when that fails. */
  async function reread(): Promise<void> {
    if (!isWanted) return
    const [mine, before] = [session, changes]
    try {
      const answer = await read()
      // What was changed here meanwhile is newer.
      if (mine !== session || before !== changes) return
      records.value = answer
      error.value = null
    } catch (reason) {
      console.error(`Failed to load ${kind}:`, reason)
    }
  }
  // What changed while no events came is only known to the hub.
  onHubConnect(() => void reread())

  /** Raises what the hub refuses; the list then stays as it was. */
  async function send(
    method: Method,
    path: string,
    apply: (answer: T) => void,
    fields?: Partial<T>,
  ): Promise<T> {
    const mine = session
    const answer = await apiSend<T>(method, path, fields)
    changes++
    if (mine === session) apply(answer)
    return answer
  }

  function replace(id: string, record: T) {
    if (record) records.value = records.value.map((item) => (item.id === id ? record : item))
  }
  function remove(id: string) {
    records.value = records.value.filter((item) => item.id !== id)
  }

  onSessionEnd(() => {
    session++
    isWanted = false
    records.value = []
    loading.value = false
    error.value = null
  })

  return {
    records,
    loading,
    error,
    load,
    reread,
    find: (id: string) => records.value.find((item) => item.id === id),
    /** The record as the hub holds it right before a save; what is shown stays. */
    readNow: (id: string) => heldIn(read, id),
    create: (fields: Partial<T>, add: (record: T) => void) => send('POST', `/${kind}`, add, fields),
    change: (method: 'PUT' | 'PATCH', id: string, path: string, fields?: Partial<T>) =>
      send(method, path, (record) => replace(id, record), fields),
    async delete(id: string, path: string): Promise<void> {
      await send('DELETE', path, () => remove(id))
    },
  }
}
