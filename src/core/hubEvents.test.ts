/*
 * Checks that events queued before any handler exists are delivered once, in order, and without
 * outdated ones.
 */
import { expect, test, vi } from 'vitest'
import { dispatchHubEvent, queueUntilHandled, onHubEvent } from './hubEvents'

test('queued events reach handlers that are registered later, in the original order', async () => {
  vi.useFakeTimers()
  queueUntilHandled('call', 'end')
  dispatchHubEvent('call', 'long ago')
  // An hour exceeds the queue's limit of 60,000 ms, so `long ago` is dropped.
  vi.advanceTimersByTime(3_600_000)
  dispatchHubEvent('call', 'Anna')
  dispatchHubEvent('end', 'Anna')
  dispatchHubEvent('call', 'Jonas')
  dispatchHubEvent('value', 1)

  const heard: unknown[] = []
  for (const name of ['end', 'value', 'call']) {
    onHubEvent(name, (payload) => heard.push([name, payload]))
  }
  // Delivery waits for a microtask, by which time all three handlers are registered.
  await Promise.resolve()
  const early = [
    ['call', 'Anna'],
    ['end', 'Anna'],
    ['call', 'Jonas'],
  ]
  expect(heard).toEqual(early)
  onHubEvent('call', () => {})
  await Promise.resolve()
  expect(heard).toEqual(early)
  vi.useRealTimers()
})
