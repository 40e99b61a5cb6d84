import { latestWins } from './async'
import { copyOf, heldNow, saysSame, withOwnChanges, type Merge } from './ownChanges'
import { onSessionEnd } from './session'
import { isUnanswered } from './transport'
import { useHubRecord, type HubRecord } from './useHubRecord'

/**
 * The paths of records whose last change the hub may have taken or not: its answer got lost. Until one
 * is taken for certain, lists may go on showing what was before.
 */
const doubtful = new Set<string>()
onSessionEnd(() => doubtful.clear())

/**
 * What somebody changes of a record, from the moment a form is filled with it until the hub has taken
 * it. It knows what the form began with and what each try to save it has shown. By the record's `path`,
 * where it has one, the next form learns that a save had no answer.
 */
export function beginEdit<F extends object>(
  filled: F,
  path?: string | null,
  merge: Merge<F> = withOwnChanges,
) {
  let begun = copyOf(filled)
  let tried: F[] = []

  return {
    /** What the record holds, as far as the form knows. */
    get begun() {
      return begun
    },

    /** The record has changed under the open form: answers what that shows from now on. */
    follow(now: F, shown: F): F {
      const merged = merge(now, begun, shown, tried)
      begun = copyOf(now)
      return merged
    },

    /**
     * Hands `send` what was changed in the form, and in all else what `read` finds in the hub; beside it
     * that `now` alone.
     */
    async save<R>(
      shown: F,
      read: (known: F) => Promise<F | undefined>,
      send: (record: F, now: F) => Promise<R>,
    ): Promise<R> {
      const [before, mine] = [begun, copyOf(shown)]
      const now = (await heldNow(() => read(before))) ?? before
      const merged = merge(now, before, mine, tried)
      tried.push(mine)
      const answer = await send(merged, now).catch((error: unknown) => {
        if (path && isUnanswered(error)) doubtful.add(path)
        throw error
      })
      if (path) doubtful.delete(path)
      begun = merge(begun, before, mine, tried)
      tried = []
      return answer
    },
  }
}

interface Options<T, F> {
  /** What the form shows until the hub has answered. Nothing stands for a new record, as for none. */
  initial: T
  /** What people edit of a record, if not the whole. */
  formOf?: (record: T) => F
  /**
   * What the hub holds now of a record that is there: asked for when the form opens, and before each
   * save. It is handed what is known, for hubs that don't tell everything.
   */
  read?: (known: F) => Promise<T | undefined>
  /**
   * Where the record lives, if `initial` is what a list says of it: the form shows that at once, unless
   * the last save had no answer. Then nobody knows, and the hub is asked first.
   */
  path?: string | null
  /** How what was changed here joins what the hub holds: `byEntry` where people share a list in it. */
  merge?: Merge<F>
}

export interface RecordForm<F extends object> extends HubRecord<F> {
  /**
   * Hands `send` what was changed here, and in every other field what the hub holds `now`. The form
   * then shows the same, and what was typed meanwhile is still to be saved.
   */
  save<R>(send: (record: F, now: F) => Promise<R>): Promise<R>
  /** The record has changed while the form is open: what was typed stays. */
  follow(now: F): void
}

/**
 * A form for a record of the hub: `record` is what people edit. Until it is `loaded` there is nothing
 * to show nor to save.
 */
export function useRecordForm<T, F extends object = T & object>({
  initial: record,
  formOf = (given) => given as unknown as F,
  read,
  path,
  merge,
}: Options<T, F>): RecordForm<F> {
  const initial = formOf(record)
  const isNew = !read || record === null || record === undefined
  const isKnown = isNew || (path && !doubtful.has(path))
  const latest = latestWins()
  let edit = beginEdit(initial, path, merge)

  async function held(known: F): Promise<F | undefined> {
    const now = isNew ? undefined : await read(known)
    return now && formOf(now)
  }

  const form = useHubRecord<F>({
    initial: copyOf(initial),
    key: () => !isKnown && 'record',
    async load() {
      const isLatest = latest()
      const ask = () => held(initial)
      const now = (await (path ? heldNow(ask) : ask())) ?? initial
      if (isLatest()) edit = beginEdit(now, path, merge)
      return copyOf(now)
    },
  }) as RecordForm<F>
  if (isKnown) form.take(copyOf(initial))

  form.follow = (now) => {
    const next = edit.follow(now, copyOf(form.record))
    if (!saysSame(next, form.record)) form.record = next
  }

  form.save = async (send) => {
    const mine = edit
    let sent = initial
    const answer = await mine.save(form.record, held, async (merged, now) => {
      sent = merged
      return send(merged, now)
    })
    if (mine === edit) form.follow(sent)
    return answer
  }
  return form
}
