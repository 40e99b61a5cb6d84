/*
 * Tests when the first screen counts as complete, using fake timers and requests that the test
 * answers by hand.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  afterFirstScreen,
  beginFirstScreen,
  isFirstScreenReady,
  trackFirstScreenRequest,
} from './firstScreen'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('is complete after the last response that it needs', async () => {
  const follows = vi.fn()
  const answers: ((answer: string) => void)[] = []
  const ask = () => trackFirstScreenRequest(new Promise<string>((resolve) => answers.push(resolve)))
  beginFirstScreen()
  void afterFirstScreen().then(follows)

  // The second request starts only after the first response, like a part of the screen that is
  // drawn later.
  void ask().then(ask)
  await vi.advanceTimersByTimeAsync(3000)
  // Although the first request has ended, the second one must keep the screen waiting.
  answers[0]!('the list')
  await vi.advanceTimersByTimeAsync(1000)
  expect(answers).toHaveLength(2)
  expect(follows).not.toHaveBeenCalled()
  answers[1]!('what is in it')
  await vi.advanceTimersByTimeAsync(100)
  expect(follows).toHaveBeenCalled()
  expect(isFirstScreenReady.value).toBe(true)
})

it('doesn’t wait for ever if the hub doesn’t respond, or refuses', async () => {
  beginFirstScreen()
  await expect(trackFirstScreenRequest(Promise.reject(new Error('Refused')))).rejects.toThrow(
    'Refused',
  )
  void trackFirstScreenRequest(new Promise(() => {}))
  // The head start of at least 1000 ms and the limit of 5000 ms can't both be over yet.
  await vi.advanceTimersByTimeAsync(3000)
  expect(isFirstScreenReady.value).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(isFirstScreenReady.value).toBe(true)
})
