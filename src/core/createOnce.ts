import { copyOf, readBeforeSave, matchesFields, isSameValue } from './mergeOwnChanges'
import { sameSession } from './session'
import { isHubUnavailable, UNREACHABLE_TEXT } from './transport'

/**
 * After this time an identical form is treated as a new record, not as a retry. By then, a record
 * with the same content may be another user's.
 */
const RETRY_WINDOW_MS = 3_600_000

interface Options<F, R, A> {
  create: (form: F) => Promise<A>
  /**
   * Updates the record of an earlier attempt with what the user has changed in the form since then.
   * Without this function, a changed form creates another record.
   */
  update?: (lostRecord: R, form: F) => Promise<unknown>
  /**
   * Returns the records that the screen shows. If there are none, they may not be loaded yet, so
   * they are loaded with `read` before the new record is created.
   */
  existing?: () => readonly R[] | undefined
  read: () => Promise<readonly R[] | undefined>
  /** True if `record` was created by the earlier attempt `tried`, and can be used for `form`. */
  isSame?: (record: R, tried: F, form: F) => boolean
}

interface Attempt<F> {
  form: F
  /**
   * The ids of the records that existed before this attempt. They are needed to recognise the new
   * record, because an older one may have the same content.
   */
  existingIds?: Set<string>
  isSameSession: () => boolean
  at: number
}

/**
 * Returns a function that creates a record, and can be called again after a failure. If the hub has
 * created the record although its response got lost, the next call finds that record and doesn't
 * create a second one.
 */
export function createOnce<F extends object, R extends { id: string }, A = R>({
  create,
  update: updateRecord,
  existing: existingRecords,
  read,
  isSame = matchesFields,
}: Options<F, R, A>) {
  let lostAttempts: Attempt<F>[] = []

  async function readExistingIds() {
    const shownRecords = existingRecords?.()
    const records = shownRecords?.length ? shownRecords : await read().catch(() => undefined)
    return records && new Set(records.map(({ id }) => id))
  }

  async function findLostRecord(form: F): Promise<R | undefined> {
    const isRetry = (tried: Attempt<F>) =>
      isSameValue(tried.form, form) && Date.now() - tried.at < RETRY_WINDOW_MS
    const earlierAttempts = updateRecord ? lostAttempts : lostAttempts.filter(isRetry)
    if (!earlierAttempts.some(({ existingIds }) => existingIds)) return undefined
    return (await readBeforeSave(read))?.find((record) =>
      earlierAttempts.some(
        (tried) => tried.existingIds?.has(record.id) === false && isSame(record, tried.form, form),
      ),
    )
  }

  return async (form: F): Promise<R | A> => {
    // Forget attempts that were made in earlier sessions. They may have created a record in another
    // home, which must not be taken for the one that the user wants here.
    lostAttempts = lostAttempts.filter(({ isSameSession }) => isSameSession())
    const [firstAttempt] = lostAttempts
    const attempt: Attempt<F> = { form: copyOf(form), isSameSession: sameSession(), at: Date.now() }
    attempt.existingIds =
      updateRecord && firstAttempt ? firstAttempt.existingIds : await readExistingIds()
    try {
      const lostRecord = await findLostRecord(form)
      // If the user has signed out or changed to another home meanwhile, don't create the record:
      // it was meant for the previous home.
      if (!attempt.isSameSession()) throw new TypeError(UNREACHABLE_TEXT)
      if (lostRecord) await updateRecord?.(lostRecord, form)
      const answer = lostRecord ?? (await create(form))
      lostAttempts = updateRecord
        ? []
        : lostAttempts.filter((tried) => !isSameValue(tried.form, form))
      return answer
    } catch (error) {
      if (isHubUnavailable(error)) lostAttempts.push(attempt)
      throw error
    }
  }
}
