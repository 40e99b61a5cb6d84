import { copyOf, heldNow, saysAllOf } from './ownChanges'
import { isUnanswered } from './transport'

interface Options<F, R> {
  create: (form: F) => Promise<R>
  /** Looks in the hub for what an earlier try has made, as long as that can stand for this one. */
  find: (tried: readonly F[], form: F) => Promise<R | undefined>
  /** Gives it what has been filled in since. */
  change?: (made: R, form: F) => Promise<unknown>
}

/**
 * For one new record, however often people have to try: the hub may have made it and its answer got
 * lost. Nothing is made twice then.
 */
export function createOnce<F extends object, R>({ create, find, change }: Options<F, R>) {
  let tried: F[] = []
  return async (form: F): Promise<R> => {
    try {
      const made = tried.length > 0 ? await find(tried, form) : undefined
      if (made) await change?.(made, form)
      const answer = made ?? (await create(form))
      tried = []
      return answer
    } catch (error) {
      if (isUnanswered(error)) tried.push(copyOf(form))
      throw error
    }
  }
}

interface ListOptions<F, R> extends Required<Omit<Options<F, R>, 'find'>> {
  /** The list as it was shown when the form opened. */
  before: readonly R[]
  read: () => Promise<readonly R[] | undefined>
  /** What the form would hold of a record, if the hub tells that by other names. */
  formOf?: (record: R) => object
}

/** The same for a list whose records can be alike: only one that has come since is the same. */
export function createOnceIn<F extends object, R extends { id: string }>({
  before,
  read,
  formOf = (record) => record,
  ...options
}: ListOptions<F, R>) {
  const others = new Set(before.map(({ id }) => id))
  return createOnce<F, R>({
    ...options,
    find: async (tried) =>
      (await heldNow(read))?.find(
        (record) => !others.has(record.id) && tried.some((form) => saysAllOf(formOf(record), form)),
      ),
  })
}
