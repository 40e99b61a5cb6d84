import { hubList } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { heldIn } from '@/core/ownChanges'
import { apiJson, apiSend, type ChangeMethod } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/** What alarms, timers and reminders have in common: a list that the hub keeps and changes. */
export function hubRecords<T extends { id: string }>(
  kind: string,
  defaults: Partial<T>,
  withNew?: (record: T, others: T[]) => T[],
) {
  const read = async (path = `/${kind}`) => hubList<T>((await apiJson(path)) ?? [], 'id', defaults)

  const live = liveList<T>({
    read,
    withNew,
    reason: (error) => reasonOf(error, `Failed to load ${kind}`),
    isUntold: true,
  })

  return {
    ...live,
    read,
    /** The record as the hub holds it right before a save; what is shown stays. */
    readNow: (id: string) => heldIn(read, id),
    create: (fields: Partial<T>) => live.send(apiSend<T>('POST', `/${kind}`, fields), live.add),
    change: (method: ChangeMethod, id: string, path: string, fields?: Partial<T>) =>
      live.send(apiSend<T>(method, path, fields), (record) => {
        if (record) live.update(id, () => record)
      }),
    async delete(id: string, path: string): Promise<void> {
      await live.send(apiSend('DELETE', path), () => live.remove(id))
    },
  }
}
