// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest'
import { runHub, signIn } from '../../tests/storeHub'
import { onHubConnect } from './hubEvents'

/**
 * Vitest moves `vi.mock` above the imports, so the list has to be hoisted too, or the factory
 * couldn't reach it.
 */
const returns = vi.hoisted(() => [] as (() => void)[])
vi.mock('./refreshWhenVisible', () => ({
  refreshWhenVisible: (read: () => void) => returns.push(read),
}))

runHub()
afterEach(() => void vi.useRealTimers())

test('after a sleep, a lost connection is noticed at once', async () => {
  await signIn()
  const opened = vi.fn()
  onHubConnect(opened)
  const comeBack = () => returns.forEach((read) => read())
  comeBack()
  // Only the date jumps ahead. Real timers keep running, so `waitFor` works and Socket.IO's own
  // timer hasn't noticed the gap.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 })
  expect(opened).not.toHaveBeenCalled()
  comeBack()
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce())
})
