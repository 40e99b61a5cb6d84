// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest'
import { setHubLink } from '@/core/hubEvents'
import { useAuthStore } from '@/core/useAuthStore'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { deleteRecords, recordKinds, refusalText } from './records'
import { useFactoryReset } from './useFactoryReset'

runHub()
// A test that fails halfway would otherwise leave its fake timers to the next one.
afterEach(() => void vi.useRealTimers())

/**
 * Waits for a dialog with this text in its title before answering, so that a different dialog
 * isn't answered by mistake.
 */
async function answer(text: string, yes = true) {
  await vi.waitFor(() => expect(question.value?.title).toContain(text))
  question.value!.answer(yes)
}

it('cancels the factory reset if the user who confirmed it signs out', async () => {
  const { reset, begin } = useFactoryReset()
  await signIn()
  // `Date` isn't faked, so the countdown can tick without the clock moving on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const asked = begin('DELETE')
  await answer('FINAL WARNING')
  await asked
  expect(reset.countdown).toBe(30)
  // 29 ticks take the countdown from 30 to 1, one tick before the request would be sent.
  vi.advanceTimersByTime(29_000)
  expect(reset.countdown).toBe(1)

  useAuthStore().logout()
  await signIn()
  // This is twice the length of the countdown, so a timer that had survived the sign-out would
  // have run out by now.
  vi.advanceTimersByTime(60_000)
  expect(reset).toEqual({ countdown: 0, resetting: false })

  // If the user signs out while the question is open, its answer doesn't count for the next user.
  const late = begin('DELETE')
  await vi.waitFor(() => expect(question.value).toBeDefined())
  useAuthStore().logout()
  await signIn()
  // The answer is yes, so only the session check in `begin` can stop the reset.
  await answer('FINAL WARNING')
  await late
  expect(reset.countdown).toBe(0)
  expect(hub.journal.of('POST /system/reset/factory')).toEqual([])
})

it('cancels the factory reset if the device slept during the countdown', async () => {
  const { reset, begin } = useFactoryReset()
  await signIn()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const asked = begin('DELETE')
  await answer('FINAL WARNING')
  await asked
  vi.advanceTimersByTime(3000)
  expect(reset.countdown).toBe(27)
  // Moves the clock on by nine hours without running the interval, as if the device had slept. The
  // next tick notices the gap, with 27 seconds still left.
  vi.setSystemTime(Date.now() + 9 * 3600_000)
  vi.advanceTimersByTime(1000)
  expect(reset).toEqual({ countdown: 0, resetting: false })
  await answer('Nothing has been deleted')
  vi.advanceTimersByTime(60_000)
  expect(reset).toEqual({ countdown: 0, resetting: false })
  expect(hub.journal.of('POST /system/reset/factory')).toEqual([])
})

it('reports the factory reset when the hub has finished it, and ends when the hub is back', async () => {
  const { reset, begin } = useFactoryReset()
  await signIn()
  const call = 'POST /system/reset/factory'
  const done = hub.faults.hold(call)
  // Here `fail` sets up a successful answer, with status 200 and an empty object. `hold` keeps it
  // back until `done` is called.
  hub.faults.fail(call, 200, {})
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  const asked = begin('DELETE')
  await answer('FINAL WARNING')
  await asked
  await vi.advanceTimersByTimeAsync(30_000)
  expect(reset.resetting).toBe(true)
  // More than a minute without an answer must not end the reset, which is sent as a slow request.
  await vi.advanceTimersByTimeAsync(61_000)
  vi.useRealTimers()
  // This connection comes before the answer. `isErased` is still false, so the reset goes on.
  setHubLink('socket', true)
  expect(reset.resetting).toBe(true)
  done()
  await answer('Factory reset initiated.')
  // The answer alone doesn't end the reset either. It takes a connection after it, as in the next
  // line.
  expect(reset.resetting).toBe(true)
  setHubLink('socket', true)
  expect(reset.resetting).toBe(false)
})

it('deletes all records of a kind with four requests at a time, even if they take minutes', async () => {
  await signIn()
  const rooms = recordKinds.find(({ kind }) => kind === 'rooms')!
  const answers = hub.home.rooms.map(({ id }) => hub.faults.hold(`DELETE /rooms/${id}`))
  // With four rooms or fewer, the limit would never be reached and the test would prove nothing.
  expect(answers.length).toBeGreaterThan(4)
  const send = vi.spyOn(globalThis, 'fetch')
  const sent = () => send.mock.calls.filter(([, options]) => options?.method === 'DELETE')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const deleting = deleteRecords(rooms)
  await vi.waitFor(() => expect(sent()).toHaveLength(4))
  await vi.advanceTimersByTimeAsync(61_000)
  vi.useRealTimers()
  // Still four after 61 seconds: a request that had been given up would have freed its place for a
  // fifth.
  expect(sent()).toHaveLength(4)
  answers.forEach((answer) => answer())
  expect(await deleting).toEqual([])
  expect(hub.home.rooms).toEqual([])
  send.mockRestore()
})

it('lists the records that the hub has refused to delete', async () => {
  await signIn()
  const scenes = recordKinds.find(({ kind }) => kind === 'scenes')!
  const kept = hub.home.scenes.slice(0, 2)
  for (const { id } of kept)
    hub.faults.fail(`DELETE /scenes/${id}`, 409, { error: 'It is running' })
  const refused = await deleteRecords(scenes)
  // Both scenes were refused for the same reason, so it appears once, followed by both names in
  // the order of the list.
  expect(refusalText(refused)).toBe(`It is running: ${kept[0]!.sceneName}, ${kept[1]!.sceneName}`)
  expect(hub.home.scenes).toEqual(kept)
})
