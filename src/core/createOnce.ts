import { copyOf, heldNow, saysAllOf, saysSame } from './ownChanges'
import { sameSession } from './session'
import { isUnanswered, UNREACHED } from './transport'

/** Whoever asks for the like after that wants another one, and somebody else may have made the first. */
const AGAIN_MS = 3_600_000

interface Options<F, R, A> {
  create: (form: F) => Promise<A>
  /** Looks in the hub for what an earlier try has made, as long as that can stand for this one. */
  find: (tried: readonly F[], form: F) => Promise<R | undefined>
  /** Gives it what has been filled in since. Without it, another form makes a record of its own. */
  change?: (made: R, form: F) => Promise<unknown>
}

interface Try<F, K> {
  form: F
  /** What was known right before it. */
  known: K
  isSame: () => boolean
  at: number
}

interface TryOptions<F, R, A, K> extends Omit<Options<F, R, A>, 'find'> {
  know: () => K | Promise<K>
  find: (tried: readonly Try<F, K>[], form: F) => Promise<R | undefined>
}

function inTries<F extends object, R, A, K>({
  create,
  know,
  find,
  change,
}: TryOptions<F, R, A, K>) {
  let tried: Try<F, K>[] = []
  return async (form: F): Promise<R | A> => {
    // What went unheard in one home says nothing of the next.
    tried = tried.filter(({ isSame }) => isSame())
    const [first] = tried
    const mine = { form: copyOf(form), isSame: sameSession(), at: Date.now() }
    const known = change && first ? first.known : await know()
    try {
      const made = first && (await find(tried, form))
      // The next person, or the next home, hasn't asked for it.
      if (!mine.isSame()) throw new TypeError(UNREACHED)
      if (made) await change?.(made, form)
      const answer = made ?? (await create(form))
      tried = change ? [] : tried.filter((other) => !saysSame(other.form, form))
      return answer
    } catch (error) {
      if (isUnanswered(error)) tried.push({ ...mine, known })
      throw error
    }
  }
}

/**
 * For one new record, however often people have to try: the hub may have made it and its answer got
 * lost. Nothing is made twice then.
 */
export const createOnce = <F extends object, R, A = R>({ find, ...options }: Options<F, R, A>) =>
  inTries<F, R, A, void>({
    ...options,
    know: () => {},
    find: (tried, form) =>
      find(
        tried.map((other) => other.form),
        form,
      ),
  })

interface ListOptions<F, R, A> extends Omit<Options<F, R, A>, 'find'> {
  /** The list as it is shown. An empty one may not be read yet: the hub is asked before the first try. */
  before: () => readonly R[] | undefined
  read: () => Promise<readonly R[] | undefined>
  /** Whether a record is what a form has made, if the hub tells it in another way. */
  isSame?: (record: R, form: F) => boolean
}

/** The same for a list whose records can be alike: only one that has come since is the same. */
export const createOnceIn = <F extends object, R extends { id: string }, A = R>({
  before,
  read,
  isSame = saysAllOf,
  ...options
}: ListOptions<F, R, A>) =>
  inTries<F, R, A, Set<string> | undefined>({
    ...options,
    async know() {
      const shown = before()
      const held = shown?.length ? shown : await read().catch(() => undefined)
      return held && new Set(held.map(({ id }) => id))
    },
    async find(tried, form) {
      const isAgain = (other: { form: F; at: number }) =>
        saysSame(other.form, form) && Date.now() - other.at < AGAIN_MS
      const alike = options.change ? tried : tried.filter(isAgain)
      if (!alike.some(({ known }) => known)) return undefined
      const isMade = (record: R) =>
        alike.some((other) => other.known?.has(record.id) === false && isSame(record, other.form))
      return (await heldNow(read))?.find(isMade)
    },
  })
