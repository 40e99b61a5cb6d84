import { createOnceIn } from '@/core/createOnce'
import { hubList } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { heldIn, saysAllOf } from '@/core/ownChanges'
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

  /** One that the hub made unheard is the same until it has rung, run or been done. */
  const create = createOnceIn<Partial<T>, T>({
    before: () => (live.loaded.value ? live.list.value : undefined),
    read,
    isSame: (record, fields) => saysAllOf(record, { ...fields, ...asMade }),
    create: (fields) => apiSend('POST', `/${kind}`, fields),
  })

  return {
    ...live,
    read,
    /** The record as the hub holds it right before a save; what is shown stays. */
    readNow: (id: string) => heldIn(read, id),
    create: (fields: Partial<T>) => live.send(create(fields), live.add),
    change: (method: ChangeMethod, id: string, path: string, fields?: Partial<T>) =>
      live.send(apiSend<T>(method, path, fields), (record) => {
        if (record) live.update(id, () => record)
      }),
    async delete(id: string, path: string): Promise<void> {
      await live.send(apiSend('DELETE', path), () => live.remove(id))
    },
  }
}
