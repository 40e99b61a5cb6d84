import { latestWins } from './async'
import { copyOf, readBeforeSave, isSameValue, mergeOwnChanges, type Merge } from './mergeOwnChanges'
import { onSessionEnd } from './session'
import { isHubUnavailable } from './transport'
import { useHubRecord, type HubRecord } from './useHubRecord'

/**
 * The paths of records whose last save got no response, so that the hub may have stored it or not.
 * Lists may still show the old values of these records. So until a save succeeds, each new form
 * loads its record from the hub first.
 */
const uncertainPaths = new Set<string>()
onSessionEnd(() => uncertainPaths.clear())

/**
 * Keeps track of what the user changes in a record, from the moment the form is filled until the
 * hub has stored the changes. It remembers the values with which the form began, and those of each
 * failed attempt to save. If the response to a save gets lost, the next form for the same `path`
 * loads the record first, because the hub may have stored the changes.
 */
export function beginEdit<F extends object>(
  initialForm: F,
  path?: string | null,
  merge: Merge<F> = mergeOwnChanges,
) {
  let original = copyOf(initialForm)
  let attempts: F[] = []

  return {
    /** The record's stored values, as far as the form knows them. */
    get original() {
      return original
    },

    /**
     * To be called when the record has changed while the form is open. Returns what the form has to
     * show now.
     */
    follow(current: F, edited: F): F {
      const merged = merge(current, original, edited, attempts)
      original = copyOf(current)
      return merged
    },

    /**
     * Loads the hub's current record with `read`, merges the user's changes into it, and passes the
     * result to `send`. The second argument of `send` is the hub's record without these changes.
     */
    async save<R>(
      edited: F,
      read: (knownForm: F) => Promise<F | undefined>,
      send: (record: F, current: F) => Promise<R>,
    ): Promise<R> {
      const [originalAtStart, submitted] = [original, copyOf(edited)]
      const current = (await readBeforeSave(() => read(originalAtStart))) ?? originalAtStart
      const merged = merge(current, originalAtStart, submitted, attempts)
      attempts.push(submitted)
      const answer = await send(merged, current).catch((error: unknown) => {
        if (path && isHubUnavailable(error)) uncertainPaths.add(path)
        throw error
      })
      if (path) uncertainPaths.delete(path)
      original = merge(original, originalAtStart, submitted, attempts)
      attempts = []
      return answer
    },
  }
}

interface Options<T, F> {
  /**
   * The record to edit, shown until the hub's current one is loaded. Pass null or undefined for a
   * new record.
   */
  initial: T
  /** Returns the fields that the form edits, if these aren't the whole record. */
  formOf?: (record: T) => F
  /**
   * Loads an existing record from the hub: when the form opens, and before each save. Its argument
   * holds the values that are known already, for hubs that return only some of the fields.
   */
  read?: (knownForm: F) => Promise<T | undefined>
  /**
   * The record's path, if `initial` comes from a list. The form then shows `initial` at once. Only
   * if the last save got no response, the form loads the record first, because the list may be
   * outdated.
   */
  path?: string | null
  /**
   * Merges the user's changes into the hub's record. Pass `mergeByEntry` if several users edit
   * entries of the same list.
   */
  merge?: Merge<F>
}

export interface RecordForm<F extends object> extends HubRecord<F> {
  /**
   * Saves the form. `send` gets two records: the hub's current record with the user's changes, and
   * the hub's current record without them. Afterwards the form shows what was sent. If the user has
   * typed something during the save, it stays in the form and is not saved yet.
   */
  save<R>(send: (record: F, current: F) => Promise<R>): Promise<R>
  /**
   * To be called when the record has changed while the form is open. The user's own changes stay.
   */
  follow(current: F): void
}

/**
 * A form for a record of the hub. Bind its fields to `record`, and show them only once it is
 * `loaded`.
 */
export function useRecordForm<T, F extends object = T & object>({
  initial: record,
  formOf = (wholeRecord) => wholeRecord as unknown as F,
  read,
  path,
  merge,
}: Options<T, F>): RecordForm<F> {
  const initial = formOf(record)
  const isNew = !read || record === null || record === undefined
  const canShowInitial = isNew || (path && !uncertainPaths.has(path))
  const latest = latestWins()
  let edit = beginEdit(initial, path, merge)

  async function readForm(knownForm: F): Promise<F | undefined> {
    const current = isNew ? undefined : await read(knownForm)
    return current && formOf(current)
  }

  const form = useHubRecord<F>({
    initial: copyOf(initial),
    key: () => !canShowInitial && 'record',
    async load() {
      const isLatest = latest()
      const readCurrent = () => readForm(initial)
      const current = (await (path ? readBeforeSave(readCurrent) : readCurrent())) ?? initial
      if (isLatest()) edit = beginEdit(current, path, merge)
      return copyOf(current)
    },
  }) as RecordForm<F>
  if (canShowInitial) form.setRecord(copyOf(initial))

  form.follow = (current) => {
    const next = edit.follow(current, copyOf(form.record))
    if (!isSameValue(next, form.record)) form.record = next
  }

  form.save = async (send) => {
    const currentEdit = edit
    let sentForm = initial
    const answer = await currentEdit.save(form.record, readForm, async (merged, current) => {
      sentForm = merged
      return send(merged, current)
    })
    if (currentEdit === edit) form.follow(sentForm)
    return answer
  }
  return form
}
