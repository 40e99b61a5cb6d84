/*
 * Checks when useCameraSnapshot asks for a picture and that it releases its object URLs, with fake
 * timers instead of real waiting. The faked request answers after 100 ms, so a test advances the
 * clock by that much to see a picture. asked() empties the list of recorded requests, so an
 * expectation covers only those since the previous call. Nothing resets hidden and type between
 * tests, so a test that changes them has to put them back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { apiClient } from '@/core/transport'
import { useCameraSnapshot } from './snapshots'
import { useCamerasStore } from './useCamerasStore'

vi.mock(import('@/core/transport'), async (original) => ({
  ...(await original()),
  // The store knows only these two cameras. Other ids, such as gate, count as neither secret nor
  // disconnected once the list has loaded.
  apiJson: async <T>() => [{ cameraId: 'nursery', secret: true }, { cameraId: 'hall' }] as T,
}))

const kept = new Set<string>()
const get = vi.spyOn(apiClient, 'get')
const asked = () => get.mock.calls.splice(0).map(([path]) => path.split('/')[2])

let hidden = false
let type = 'image/jpeg'

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  let count = 0
  URL.createObjectURL = () => {
    const address = `blob:${++count}`
    kept.add(address)
    return address
  }
  URL.revokeObjectURL = (address) => kept.delete(address)
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => hidden)
  get.mockClear()
  get.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 100))
    return { data: new Blob(['picture'], { type }) }
  })
})
afterEach(() => vi.useRealTimers())

test('a picture is loaded once for all its users, only while the page is visible, and its URL is released', async () => {
  const id = ref('gate')
  const scopes = [effectScope(), effectScope()]
  const [one, other] = scopes.map((scope) => scope.run(() => useCameraSnapshot(() => id.value))!)
  await vi.advanceTimersByTimeAsync(100)
  expect(asked()).toEqual(['gate'])
  expect(one!.snapshot.value).toBeTruthy()
  expect(other!.snapshot.value).toBeTruthy()

  hidden = true
  // The renewals at 30, 60 and 90 seconds all fall into the hidden time and must send nothing.
  await vi.advanceTimersByTimeAsync(90_000)
  expect(asked()).toEqual([])
  hidden = false
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(100)
  expect(asked()).toEqual(['gate'])
  // Each user makes its own URL for the shared picture and revokes the old one on a reload, so two
  // are left, not four.
  expect(kept.size).toBe(2)

  // If the response isn't a picture, the last picture stays.
  const before = one!.snapshot.value
  type = 'application/json'
  await vi.advanceTimersByTimeAsync(31_000)
  expect(one!.snapshot.value).toBe(before)

  // A late response for the previous camera is ignored.
  type = 'image/jpeg'
  void one!.refresh()
  id.value = 'garden'
  await nextTick()
  scopes.forEach((scope) => scope.stop())
  await vi.advanceTimersByTimeAsync(60_000)
  // A URL made by a late response after the scopes have stopped would never be revoked, and would
  // be counted here.
  expect(kept.size).toBe(0)
})

test("cameras that never respond don't block the pictures of the others", async () => {
  // This timeout runs on setTimeout, so advancing the fake clock also makes it expire.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(), ms)
    return limit.signal
  })
  get.mockImplementation(
    (path, { signal } = {}) =>
      new Promise((resolve, reject) => {
        if (path.includes('gate')) resolve({ data: new Blob(['picture'], { type }) })
        else signal?.addEventListener('abort', () => reject(signal.reason))
      }),
  )
  const scope = effectScope()
  // These four take all four loading slots, so gate, which asks last, waits until their timeout
  // after 30 seconds frees one.
  const silent = ['garden', 'garage', 'hall', 'attic']
  const { snapshot } = scope.run(() => {
    silent.forEach((id) => useCameraSnapshot(() => id))
    return useCameraSnapshot(() => 'gate')
  })!
  await vi.advanceTimersByTimeAsync(60_000)
  expect(snapshot.value).toBeTruthy()
  scope.stop()
  // The requests outlive the scope, and all tests here share the slots. Without this wait, the
  // silent cameras would still block them in the next test.
  await vi.advanceTimersByTimeAsync(60_000)
  vi.mocked(AbortSignal.timeout).mockRestore()
})

test("scrolling away for a moment doesn't reload the picture", async () => {
  const isNear = ref(true)
  const scope = effectScope()
  scope.run(() =>
    useCameraSnapshot(
      () => 'gate',
      30_000,
      () => isNear.value,
    ),
  )
  const scroll = async (away: number) => {
    isNear.value = false
    await vi.advanceTimersByTimeAsync(away)
    isNear.value = true
    await vi.advanceTimersByTimeAsync(100)
    return asked()
  }
  await vi.advanceTimersByTimeAsync(100)
  expect(asked()).toEqual(['gate'])
  // On return the picture is 5 seconds old, less than the 30 seconds of renewMs. After the second
  // absence it is about 45 seconds old, so it is loaded again.
  expect(await scroll(5000)).toEqual([])
  expect(await scroll(40_000)).toEqual(['gate'])
  scope.stop()
})

test('a disconnected camera is only asked for a picture by the user, or when it is back', async () => {
  const scope = effectScope()
  const cameras = useCamerasStore()
  await cameras.initialize()
  cameras.updateCamera('hall', { connected: false })
  const { refresh } = scope.run(() => useCameraSnapshot(() => 'hall'))!
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toEqual([])
  // The response needs the fake clock to move, so awaiting refresh() alone would never end.
  await Promise.all([refresh(), vi.advanceTimersByTimeAsync(100)])
  expect(asked()).toEqual(['hall'])
  // The picture from refresh() has to be older than 30 seconds by now, or the reconnect wouldn't
  // load a new one.
  await vi.advanceTimersByTimeAsync(40_000)
  cameras.updateCamera('hall', { connected: true })
  await vi.advanceTimersByTimeAsync(100)
  expect(asked()).toEqual(['hall'])
  scope.stop()
})

test('a secret camera has no picture until its PIN was entered', async () => {
  const scope = effectScope()
  const { snapshot } = scope.run(() => useCameraSnapshot(() => 'nursery'))!
  await vi.advanceTimersByTimeAsync(60_000)
  expect([asked(), snapshot.value]).toEqual([[], null])
  useCamerasStore().secretUnlocked = true
  await vi.advanceTimersByTimeAsync(100)
  expect(snapshot.value).toBeTruthy()
  scope.stop()
})

test('privacy mode removes the last picture', async () => {
  const scope = effectScope()
  const { snapshot } = scope.run(() => useCameraSnapshot(() => 'hall'))!
  // The renewal sent at 30,000 ms is answered at 30,100 ms, so it is still under way when privacy
  // mode begins. Its picture must not appear.
  await vi.advanceTimersByTimeAsync(30_050)
  expect(snapshot.value).toBeTruthy()
  get.mockRejectedValue(new Error('The camera is away'))
  useCamerasStore().updateCamera('hall', { privacyBlurActive: true })
  await vi.advanceTimersByTimeAsync(100)
  expect(snapshot.value).toBeNull()
  scope.stop()
})
