import { createOnce } from '@/core/createOnce'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { readFromList, matchesFields } from '@/core/mergeOwnChanges'
import { apiDelete, apiJson, apiSend, type ChangeMethod } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/**
 * The list of alarms, timers or reminders: loads it from the hub, keeps it current, and creates,
 * changes and deletes its records.
 */
export function editableHubList<T extends { id: string }>(
  kind: string,
  defaults: Partial<T>,
  /** The state of a record that the hub has just created, such as `enabled: true` for an alarm. */
  stateWhenCreated: Partial<T>,
  insertRecord?: (record: T, others: T[]) => T[],
) {
  const read = async (path = `/${kind}`) =>
    parseRecords<T>((await apiJson(path)) ?? [], 'id', defaults)

  const live = liveList<T>({
    read,
    insertRecord,
    errorText: (error) => reasonOf(error, `Failed to load ${kind}`),
    hasNoEvents: true,
  })

  const createOptions = {
    existing: () => live.list.value,
    read,
    /**
     * True if the hub has probably created this record from the same form, but the response got
     * lost. A record that has changed since then, such as an alarm that has rung, doesn't count:
     * the user then wants a new one.
     */
    isSame: (record: T, fields: Partial<T>) =>
      matchesFields(record, { ...fields, ...stateWhenCreated }),
  }
  /**
   * The ids of records that were found when the user tried again, because the hub had created them
   * although the response got lost. If the user later fills in an identical form, `create` must
   * create a new record instead of returning the old one.
   */
  const recoveredIds = new Set<string>()
  const create = createOnce<Partial<T>, T>({
    ...createOptions,
    isSame: (record, fields) =>
      !recoveredIds.has(record.id) && createOptions.isSame(record, fields),
    create: (fields) => apiSend('POST', `/${kind}`, fields),
  })

  /**
   * Returns a function that creates one record. Get a new function each time the dialog opens. If
   * the response gets lost and the user tries again, the function finds the record that the hub has
   * created, and updates it instead of creating a second one.
   */
  function newCreator(change: (id: string, fields: Partial<T>) => Promise<unknown>) {
    const add = createOnce<Partial<T>, T>({
      ...createOptions,
      create,
      update(createdRecord, fields) {
        recoveredIds.add(createdRecord.id)
        live.add(createdRecord)
        return change(createdRecord.id, fields)
      },
    })
    return (fields: Partial<T>) => live.send(add(fields), live.add)
  }

  return {
    ...live,
    read,
    /**
     * Requests a record's current state, so that a save can merge the user's changes into it.
     * Doesn't update the list.
     */
    readNow: (id: string) => readFromList(read, id),
    create: (fields: Partial<T>) => live.send(create(fields), live.add),
    newCreator,
    change: (method: ChangeMethod, id: string, path: string, fields?: Partial<T>) =>
      live.send(apiSend<T>(method, path, fields), (record) => {
        if (record) live.update(id, () => record)
      }),
    async delete(id: string, path: string): Promise<void> {
      await live.send(apiDelete(path), () => live.remove(id))
    },
  }
}
