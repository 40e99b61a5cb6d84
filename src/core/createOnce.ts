import { copyOf, heldNow, saysAllOf, saysSame } from './ownChanges'
import { sameSession } from './session'
import { isUnanswered, UNREACHED } from './transport'

/**
 * After this time an identical form is treated as a new record, not as a retry. By then, a record
 * with the same content may be another user's.
 */
const AGAIN_MS = 3_600_000

interface Options<F, R, A> {
  create: (form: F) => Promise<A>
  /**
   * Updates the record of an earlier attempt with what the user has changed in the form since then.
   * Without this function, a changed form creates another record.
   */
  change?: (made: R, form: F) => Promise<unknown>
  /**
   * Returns the list that the screen shows. If it is empty, it may not be loaded yet, so `read`
   * loads it before the first attempt.
   */
  before?: () => readonly R[] | undefined
  read: () => Promise<readonly R[] | undefined>
  /** True if `record` was created by the earlier attempt `tried`, and can be used for `form`. */
  isSame?: (record: R, tried: F, form: F) => boolean
}

interface Try<F> {
  form: F
  /**
   * The ids of the records that existed before this attempt. Some may have the same content as the
   * new one.
   */
  others?: Set<string>
  isOwn: () => boolean
  at: number
}

/**
 * Returns a function that creates a record, and can be called again after a failure. If the hub has
 * created the record although its response got lost, the next call finds that record and doesn't
 * create a second one.
 */
export function createOnce<F extends object, R extends { id: string }, A = R>({
  create,
  change,
  before,
  read,
  isSame = saysAllOf,
}: Options<F, R, A>) {
  let unheard: Try<F>[] = []

  async function idsNow() {
    const shown = before?.()
    const held = shown?.length ? shown : await read().catch(() => undefined)
    return held && new Set(held.map(({ id }) => id))
  }

  async function findMade(form: F): Promise<R | undefined> {
    const isAgain = (tried: Try<F>) =>
      saysSame(tried.form, form) && Date.now() - tried.at < AGAIN_MS
    const alike = change ? unheard : unheard.filter(isAgain)
    if (!alike.some(({ others }) => others)) return undefined
    return (await heldNow(read))?.find((record) =>
      alike.some(
        (tried) => tried.others?.has(record.id) === false && isSame(record, tried.form, form),
      ),
    )
  }

  return async (form: F): Promise<R | A> => {
    // Forget attempts that were made in another session or home.
    unheard = unheard.filter(({ isOwn }) => isOwn())
    const [first] = unheard
    const mine: Try<F> = { form: copyOf(form), isOwn: sameSession(), at: Date.now() }
    mine.others = change && first ? first.others : await idsNow()
    try {
      const made = await findMade(form)
      // The user has signed out, or changed to another home, while this was waiting.
      if (!mine.isOwn()) throw new TypeError(UNREACHED)
      if (made) await change?.(made, form)
      const answer = made ?? (await create(form))
      unheard = change ? [] : unheard.filter((tried) => !saysSame(tried.form, form))
      return answer
    } catch (error) {
      if (isUnanswered(error)) unheard.push(mine)
      throw error
    }
  }
}
