/*
 * Runs the location tracking as if in the phone app, with mocks for the hub's transport, the beep
 * and the geolocation plugin. Fake timers make the minutes pass, and the number of calls to
 * `apiSend` shows how many positions were sent. The tests cover the regular reports, waking from
 * sleep, signing out at an awkward moment, find requests, and the cases in which tracking must not
 * start.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { endSession } from '@/core/session'
import { apiSend } from '@/core/transport'
import { playFindBeep } from './findBeep'
import { useLocationTracking } from './useLocationTracking'

vi.mock('@/core/transport', () => ({ apiSend: vi.fn(async () => null) }))
vi.mock('./findBeep', () => ({ playFindBeep: vi.fn() }))

const place = { latitude: 46.05, longitude: 14.5, accuracy: 12 }
/**
 * Vitest moves `vi.mock` calls to the top of the file, so the object that the factory uses has to
 * be hoisted too.
 */
const phone = vi.hoisted(() => ({
  requestPermissions: vi.fn(),
  watchPosition: vi.fn(),
  clearWatch: vi.fn(),
  getCurrentPosition: vi.fn(),
}))
vi.mock('@capacitor/geolocation', () => ({ Geolocation: phone }))

beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  setActivePinia(createPinia())
  // `startTracking` returns at once without a device ID, a signed-in user or the native app, so
  // each test begins with all three.
  localStorage.setItem('yavo_device_fp', 'my-phone')
  localStorage.setItem('accessToken', 'signed in')
  window.Capacitor = { isNativePlatform: () => true }
  phone.requestPermissions.mockResolvedValue({ location: 'granted' })
  phone.watchPosition.mockResolvedValue('watch-1')
  phone.getCurrentPosition.mockResolvedValue({ coords: place })
})

const start = async () => {
  // The composable calls `onScopeDispose`, which needs an active scope when there is no component.
  const location = effectScope(true).run(useLocationTracking)!
  await location.startTracking()
  return location
}
const posts = () => vi.mocked(apiSend).mock.calls.length

test('reports the position at once, then every minute, and never after sign-out', async () => {
  const { tracking } = await start()
  expect(vi.mocked(apiSend)).toHaveBeenCalledExactlyOnceWith('POST', '/presence/location', {
    deviceId: 'my-phone',
    ...place,
  })
  // Two minutes bring two ticks of the interval, which makes three posts with the first one.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(posts()).toBe(3)

  endSession()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(posts()).toBe(3)
  expect(tracking.value).toBe(false)
  expect(phone.clearWatch).toHaveBeenCalledExactlyOnceWith({ id: 'watch-1' })
})

test('after the phone was asleep, its new position is sent, not the old one', async () => {
  await start()
  const home = { latitude: 46.06, longitude: 14.51, accuracy: 8 }
  const told = () => vi.mocked(apiSend).mock.lastCall![2]
  // Moves the clock by nine hours without firing the timers, as sleep does. The next tick notices
  // the gap and drops the old position. As the fresh reading fails, nothing is sent, and the tick
  // after that tries again.
  vi.setSystemTime(Date.now() + 9 * 3600_000)
  phone.getCurrentPosition.mockRejectedValueOnce(new Error('No signal'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(posts()).toBe(1)

  phone.getCurrentPosition.mockResolvedValue({ coords: home })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(posts()).toBe(2)
  expect(told()).toMatchObject(home)
  endSession()
})

test('signing out while the phone asks for permission stops the tracking', async () => {
  // A placeholder until the promise below puts its `resolve` here, so that the test decides when
  // the permission is granted.
  let allow = (_: unknown) => {}
  phone.requestPermissions.mockReturnValue(new Promise((resolve) => (allow = resolve)))
  const started = start()
  await vi.advanceTimersByTimeAsync(0)
  endSession()
  allow({ location: 'granted' })
  expect((await started).tracking.value).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(posts()).toBe(0)
  // A watch may still be set up after the sign-out, but then it has to be cleared, so the two
  // counts must match.
  expect(phone.clearWatch).toHaveBeenCalledTimes(phone.watchPosition.mock.calls.length)
})

test('beeps and sends its position only when this phone is searched for', async () => {
  const { stopTracking } = await start()
  dispatchHubEvent('device:find-request', { deviceId: 'another' })
  await vi.advanceTimersByTimeAsync(0)
  expect(posts()).toBe(1)
  dispatchHubEvent('device:find-request', { deviceId: 'my-phone' })
  await vi.advanceTimersByTimeAsync(0)
  expect(posts()).toBe(2)
  expect(playFindBeep).toHaveBeenCalledOnce()
  await stopTracking()
  // Stopping a second time must not throw, although there is no watch left to clear.
  await stopTracking()
})

test('does nothing in a browser, and reports a denied permission', async () => {
  phone.requestPermissions.mockResolvedValue({ location: 'denied' })
  expect((await start()).error.value).toBe('Location permission denied')
  delete window.Capacitor
  // Forgets the call made by the denied attempt, so that the check below is about the browser
  // alone.
  phone.requestPermissions.mockClear()
  await start()
  expect(phone.requestPermissions).not.toHaveBeenCalled()
  expect(phone.watchPosition).not.toHaveBeenCalled()
})
