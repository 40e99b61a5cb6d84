import { createOnce } from '@/core/createOnce'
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

  const unheard = {
    before: () => live.list.value,
    read,
    /** Only until it has rung, run or been done. */
    isSame: (record: T, fields: Partial<T>) => saysAllOf(record, { ...fields, ...asMade }),
  }
  /** Those that their own dialog has found again: who makes the like after that wants another one. */
  const settled = new Set<string>()
  const create = createOnce<Partial<T>, T>({
    ...unheard,
    isSame: (record, fields) => !settled.has(record.id) && unheard.isSame(record, fields),
    create: (fields) => apiSend('POST', `/${kind}`, fields),
  })

  /** For a dialog that makes one: what is corrected there after a lost answer is no second one. */
  function addition(change: (id: string, fields: Partial<T>) => Promise<unknown>) {
    const add = createOnce<Partial<T>, T>({
      ...unheard,
      create,
      change(made, fields) {
        settled.add(made.id)
        live.add(made)
        return change(made.id, fields)
      },
    })
    return (fields: Partial<T>) => live.send(add(fields), live.add)
  }

  return {
    ...live,
    read,
    /** The record as the hub holds it right before a save; what is shown stays. */
    readNow: (id: string) => heldIn(read, id),
    create: (fields: Partial<T>) => live.send(create(fields), live.add),
    addition,
    change: (method: ChangeMethod, id: string, path: string, fields?: Partial<T>) =>
      live.send(apiSend<T>(method, path, fields), (record) => {
        if (record) live.update(id, () => record)
      }),
    async delete(id: string, path: string): Promise<void> {
      await live.send(apiSend('DELETE', path), () => live.remove(id))
    },
  }
}
