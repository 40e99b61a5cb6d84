/*
 * Tests that a form sent again after a lost response doesn't create a second record. The simulated
 * hub carries out each request first and loses the response afterwards, so `names` shows what
 * really exists while `add` reports only success or failure. The tests cover creators with and
 * without an update function.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createOnce } from './createOnce'
import { endSession } from './session'

interface Place {
  name: string
}

/** A hub that carries out each request, but whose next responses get lost. */
function hubWithLostResponses(isChangeable: boolean) {
  // This record has the same name as the first form in two tests, so only its id shows that it
  // isn't the lost one.
  const records = [{ id: '0', name: 'Cellar' }]
  let lost = 0
  const answer = async <T>(made: T) => {
    // The record has already been made when this throws, because the argument of `answer` is
    // evaluated first.
    if (lost-- > 0) throw new TypeError('No answer')
    return made
  }
  const add = createOnce<Place, Place & { id: string }>({
    existing: () => [...records],
    read: async () => structuredClone(records),
    // The id equals the index in `records`, which is how `update` finds the record.
    create: ({ name }) => answer(records[records.push({ id: `${records.length}`, name }) - 1]!),
    update: isChangeable
      ? ({ id }, { name }) => answer(Object.assign(records[Number(id)]!, { name }))
      : undefined,
  })
  return {
    add: (name: string, isLost = false) => {
      lost = isLost ? 1 : 0
      return add({ name }).then(
        () => true,
        () => false,
      )
    },
    names: () => records.map(({ name }) => name),
  }
}

afterEach(() => void vi.useRealTimers())

test('a record whose response got lost is updated with the form, and not created again', async () => {
  const { add, names } = hubWithLostResponses(true)
  expect(await add('Cellar', true)).toBe(false)
  expect(await add('Barn', true)).toBe(false)
  expect(await add('Loft', true)).toBe(false)
  expect(await add('Attic')).toBe(true)
  expect(names()).toEqual(['Cellar', 'Attic'])
  // The success before this ended the retry, so the same form now means a new record.
  await add('Attic')
  expect(names()).toEqual(['Cellar', 'Attic', 'Attic'])
})

test('without an update function, each form creates one record, also after lost responses', async () => {
  const { add, names } = hubWithLostResponses(false)
  expect([await add('Cellar', true), await add('Barn', true), await add('Loft')]).toEqual([
    false,
    false,
    true,
  ])
  // Both records exist since their lost attempts, so they are found and nothing is created.
  expect([await add('Barn'), await add('Cellar')]).toEqual([true, true])
  expect(names()).toEqual(['Cellar', 'Cellar', 'Barn', 'Loft'])
})

test('an identical form on the next day creates another record', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { add, names } = hubWithLostResponses(false)
  await add('Barn', true)
  // One day is beyond the retry window of one hour.
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  await add('Barn')
  expect(names()).toEqual(['Cellar', 'Barn', 'Barn'])
})

test('nothing is created if another user has signed in meanwhile', async () => {
  const { add, names } = hubWithLostResponses(false)
  await add('Barn', true)
  const again = add('Barn')
  const next = add('Loft')
  // The session ends while both calls are still reading the records, before either could create
  // one.
  endSession()
  expect([await again, await next]).toEqual([false, false])
  expect(names()).toEqual(['Cellar', 'Barn'])
})
