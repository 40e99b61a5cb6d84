import { createOnce } from '@/core/createOnce'
import { hubList } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { heldIn, heldNow, saysAllOf, saysSame } from '@/core/ownChanges'
import { apiJson, apiSend, type ChangeMethod } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/** What alarms, timers and reminders have in common: a list that the hub keeps and changes. */
export function hubRecords<T extends { id: string }>(
  kind: string,
  defaults: Partial<T>,
  /** How the hub makes one. */
  asMade: Partial<T>,
  withNew?: (record: T, others: T[]) => T[],
) {
  const read = async (path = `/${kind}`) => hubList<T>((await apiJson(path)) ?? [], 'id', defaults)

  const live = liveList<T>({
    read,
    withNew,
    reason: (error) => reasonOf(error, `Failed to load ${kind}`),
    isUntold: true,
  })

  /**
   * Two may be alike, and one of them long over: only one that has come since the first try is the same,
   * and only until it has rung, run or been done.
   */
  let before: Set<string> | undefined
  const create = createOnce<Partial<T>, T>({
    create(fields) {
      if (live.loaded.value) before ??= new Set(live.list.value.map(({ id }) => id))
      return live.send(apiSend<T>('POST', `/${kind}`, fields), live.add)
    },
    async find(tried, fields) {
      if (!before || !tried.some((other) => saysSame(other, fields))) return undefined
      const made = (await heldNow(read))?.find(
        (record) => !before!.has(record.id) && saysAllOf(record, { ...fields, ...asMade }),
      )
      if (made) live.add(made)
      return made
    },
  })

  return {
    ...live,
    read,
    /** The record as the hub holds it right before a save; what is shown stays. */
    readNow: (id: string) => heldIn(read, id),
    async create(fields: Partial<T>): Promise<T> {
      const made = await create(fields)
      before = undefined
      return made
    },
    change: (method: ChangeMethod, id: string, path: string, fields?: Partial<T>) =>
      live.send(apiSend<T>(method, path, fields), (record) => {
        if (record) live.update(id, () => record)
      }),
    async delete(id: string, path: string): Promise<void> {
      await live.send(apiSend('DELETE', path), () => live.remove(id))
    },
  }
}
