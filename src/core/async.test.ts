/*
 * Keeps runs of `singleFlight` pending, to end the older one first.
 */
import { expect, it } from 'vitest'
import { singleFlight } from './async'

it('after drop(), the next call starts a new run, which the old run doesn’t end', async () => {
  const answers: (() => void)[] = []
  const load = singleFlight(() => new Promise<void>((resolve) => answers.push(resolve)))
  const dropped = load()
  expect(load()).toBe(dropped)

  load.drop()
  const current = load()
  answers[0]!()
  await dropped
  // The old run's `finally` is done; without its identity check, `pendingRun` would now be null.
  expect(load()).toBe(current)
  expect(answers).toHaveLength(2)
})
