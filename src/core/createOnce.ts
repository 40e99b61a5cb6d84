import { copyOf, heldNow, saysAllOf, saysSame } from './ownChanges'
import { sameSession } from './session'
import { isUnanswered, UNREACHED } from './transport'

/** Whoever asks for the like after that wants another one, and somebody else may have made the first. */
const AGAIN_MS = 3_600_000

interface Options<F, R, A> {
  create: (form: F) => Promise<A>
  /** Gives it what has been filled in since. Without it, another form makes a record of its own. */
  change?: (made: R, form: F) => Promise<unknown>
  /** The list as it is shown. An empty one may not be read yet: the hub is asked before the first try. */
  before?: () => readonly R[] | undefined
  read: () => Promise<readonly R[] | undefined>
  /** Whether a record is what an earlier try has made, and can stand for this one. */
  isSame?: (record: R, tried: F, form: F) => boolean
}

interface Try<F> {
  form: F
  /** Which records were there before; they can be alike. */
  others?: Set<string>
  isOwn: () => boolean
  at: number
}

/**
 * For one new record, however often people have to try: the hub may have made it and its answer got
 * lost. Nothing is made twice then.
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
    // What went unheard in one home says nothing of the next.
    unheard = unheard.filter(({ isOwn }) => isOwn())
    const [first] = unheard
    const mine: Try<F> = { form: copyOf(form), isOwn: sameSession(), at: Date.now() }
    mine.others = change && first ? first.others : await idsNow()
    try {
      const made = await findMade(form)
      // The next person, or the next home, hasn't asked for it.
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
