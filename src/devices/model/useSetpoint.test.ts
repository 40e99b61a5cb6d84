/*
 * Tests `useSetpoint` on fake timers, with each test answering the requests by hand. `slider`
 * starts with a reading of 20 and queues one resolver per request. Tests set `value`, settle
 * requests oldest first through `answer`, and change `reading` to play the device's report.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useSetpoint } from './useSetpoint'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function slider(rest: number) {
  const reading = ref(20)
  const answers: ((accepted: boolean) => void)[] = []
  const send = vi.fn((_: number) => new Promise<boolean>((resolve) => answers.push(resolve)))
  const scope = effectScope()
  const value = scope.run(() =>
    useSetpoint({ reading: () => reading.value, send, debounceMs: rest }),
  )!
  const answer = async (accepted = true) => {
    answers.shift()!(accepted)
    // Lets the pending promise callbacks run, so that `sendNewest` has sent the next value or
    // settled before the test goes on.
    await vi.advanceTimersByTimeAsync(0)
  }
  return { reading, value, send, answer, scope }
}

test('a value is sent when it has stopped changing, even if its component is unmounted by then', async () => {
  const { value, send, answer, scope } = slider(300)
  value.value = 30
  vi.advanceTimersByTime(200)
  value.value = 40
  vi.advanceTimersByTime(299)
  expect(send).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  // 40 is still unanswered here. The new debounce timer ends the send loop after the answer, so 50
  // waits its own 300 ms.
  value.value = 50
  await answer()
  expect(send.mock.calls).toEqual([[40]])
  scope.stop()
  vi.advanceTimersByTime(300)
  expect(send.mock.calls).toEqual([[40], [50]])
})

test('the user’s value is shown until the device reports one, and for 3 seconds at most', async () => {
  const { reading, value, answer } = slider(0)
  value.value = 60
  // Arrives while 60 is being sent, so the watcher ignores it.
  reading.value = 35
  await nextTick()
  expect(value.value).toBe(60)
  await answer()
  expect(value.value).toBe(60)
  reading.value = 59
  await nextTick()
  expect(value.value).toBe(59)

  value.value = 80
  await answer()
  vi.advanceTimersByTime(2999)
  expect(value.value).toBe(80)
  vi.advanceTimersByTime(1)
  expect(value.value).toBe(59)

  value.value = 90
  await answer(false)
  expect(value.value).toBe(59)
})

test('a late report of an earlier value doesn’t replace the last one', async () => {
  const { reading, value, answer } = slider(0)
  value.value = 30
  value.value = 70
  await answer()
  await answer()
  // 30 was sent before 70, so its first report is held back. The report of 70 clears the earlier
  // values, and the second 30 is shown.
  for (const [reported, shown] of [
    [30, 70],
    [70, 70],
    [30, 30],
  ] as const) {
    reading.value = reported
    await nextTick()
    expect(value.value).toBe(shown)
  }
})

test('a value that was waiting when the phone went to sleep isn’t sent hours later', async () => {
  const { value, send, answer } = slider(0)
  value.value = 60
  value.value = 80
  // Moves the clock without firing timers, while 80 still waits behind the unanswered 60.
  vi.setSystemTime(Date.now() + 9 * 3600_000)
  await answer(false)
  expect(send.mock.calls).toEqual([[60]])
  expect(value.value).toBe(20)

  value.value = 30
  expect(send).toHaveBeenLastCalledWith(30)
})
