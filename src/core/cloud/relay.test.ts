// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { RTCPeerConnection } from 'werift'
import { useDeviceControl } from '@/devices/model/useDeviceControl'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { startCloud, type RunningCloud } from '../../../hub/cloud/cloud'
import { MESSAGE_LIMIT } from '../../../hub/cloud/relay'
import { startHub, type RunningHub } from '../../../hub/server'
import { hubOnline } from '../hubEvents'
import { connectMusicAccount, expectMusicAccount } from '../oauthCallback'
import {
  getRuntimeConfig,
  loadRuntimeConfig,
  setActiveHub,
  type RuntimeConfig,
} from '../runtimeConfig'
import { apiJson, apiRequest, apiSend } from '../transport'
import { useAuthStore } from '../useAuthStore'
import { openCloudHub } from './openCloudHub'
import { createExchange } from './relayFrames'
import { useWebrtcStore } from './useWebrtcStore'

/*
 * Tests the relay over real WebRTC data channels. The cloud service, a hub and this client run in
 * one process.
 */

let hub: RunningHub
/** The configuration of a page that was just opened. */
let start: RuntimeConfig
let cloud: RunningCloud
/** The click handlers that the relay has registered on the window. */
const taps: (() => void)[] = []

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  // The hub and the cloud need each other. `config` is a function, so it reads `cloud` only when
  // it is called, after the next line has set it.
  hub = await startHub({ simulateActivity: false, config: () => cloud.config() })
  cloud = await startCloud(hub)
  // Keeps the real `fetch` before it is replaced, otherwise the replacement would call itself.
  // Node can't fetch a relative address, so each one is resolved against the hub.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => fetch(new URL(url, hub.url), init))
  // Keeps only the `pointerdown` handlers, so that a test can tap by calling them. Handlers for
  // other events are dropped.
  const addEventListener = (name: string, hear: () => void) =>
    void (name === 'pointerdown' && taps.push(hear))
  const dispatchEvent = () => true
  vi.stubGlobal('window', Object.assign(globalThis, { addEventListener, dispatchEvent }))
  vi.stubGlobal('location', new URL(hub.url))
  vi.stubGlobal('RTCPeerConnection', RTCPeerConnection)
  // Has to be a copy, because tests change the configuration, and `beforeEach` writes these values
  // back into it.
  start = { ...(await loadRuntimeConfig()) }
})
afterAll(async () => {
  await cloud.stop()
  await hub.stop()
})

beforeEach(async () => {
  // A new Pinia gives each test empty stores. It has to be active before the login, which would
  // otherwise fill a store of the test before.
  setActivePinia(createPinia())
  Object.assign(getRuntimeConfig(), start)
  await useAuthStore().loginToCloud('anna@home.example', 'sunflower')
  useEntitiesStore()
})
afterEach(() => {
  useWebrtcStore().disconnect()
  hub.faults.clear()
  hub.journal.clear()
  cloud.journal.clear()
})

const lamp = () => {
  const device = useEntitiesStore().getDevice('living-ceiling')!
  return {
    device,
    isOn: () => device.deviceValues?.find(({ valueKey }) => valueKey === 'on_off')?.currentValue,
  }
}

test('a light can be switched over the relay, and its new state arrives there, too', async () => {
  // The hub isn't ready when the user is requested for the first time.
  hub.faults.fail('GET /auth/me', 503)
  await openCloudHub(hub.home.hubId)
  const home = useEntitiesStore()
  await home.initialize()
  await vi.waitFor(() => expect(home.loaded).toBe(true), { timeout: 10_000 })
  await vi.waitFor(() => expect(useAuthStore().isAdmin).toBe(true), { timeout: 10_000 })

  // Reads the state first and asks for its opposite, so the test works whether the light starts on
  // or off.
  const before = lamp().isOn()
  await useDeviceControl().setProperty(lamp().device, 'on_off', !before)
  await vi.waitFor(() => expect(lamp().isOn()).toBe(!before), { timeout: 10_000 })
  expect(hub.journal.of('POST /devices/living-ceiling/values/on_off/control')).toHaveLength(1)
})

test('responses in any order reach their requests, also those sent while the relay opens', async () => {
  // `/rooms` is asked first but held back for 150 ms, so `/areas` overtakes it. Matching responses
  // by their order would then swap the two.
  hub.faults.delay('GET /rooms', 150)
  // Not awaited here, so that both requests are made while the relay is still opening.
  const opening = openCloudHub(hub.home.hubId)
  const order: string[] = []
  const ask = async (path: string) => {
    const answer = await apiJson<object[]>(path)
    order.push(path)
    return Object.keys(answer[0]!)
  }
  const [rooms, areas] = await Promise.all([ask('/rooms'), ask('/areas'), opening])
  expect(order).toEqual(['/areas', '/rooms'])
  expect(rooms).toContain('roomName')
  expect(areas).toContain('areaName')
})

test('requests that the relay can’t carry go by plain HTTP, and throw if that fails', async () => {
  await openCloudHub(hub.home.hubId)
  const photo = new FormData()
  photo.set('photo', new Blob(['…']), 'photo.jpg')
  // `onRelay` is how often the hub itself sees the request. `/rooms` travels over the relay, fails
  // there and is repeated by HTTP, so hub and cloud count one each. A request for bytes skips the
  // relay, so the hub counts none.
  const requests = [
    // The response is too long for a relay message, so the hub sends an error instead.
    { path: '/rooms', options: {}, onRelay: 1 },
    { path: '/pictures/rooms/kitchen', options: { bytes: true }, onRelay: 0 },
  ]
  // With one character per unit of the limit, plus the JSON around it, the response is too long
  // however the length is counted.
  hub.faults.fail('GET /rooms', 200, { text: '…'.repeat(MESSAGE_LIMIT) })
  for (const { path, options, onRelay } of requests) {
    await expect(apiRequest(path, options)).rejects.toThrow('Your hub is not connected')
    const call = `GET ${path}`
    expect([call, hub.journal.of(call).length]).toEqual([call, onRelay])
    expect([call, cloud.journal.of(call).length]).toEqual([call, 1])
  }
  // The form contains a file, so the relay can't carry it. The empty journal below shows that it
  // wasn't sent to the cloud either.
  const upload = apiRequest('/gallery', { method: 'POST', body: photo })
  await expect(upload).rejects.toThrow('while you are at home')
  expect(cloud.journal.of('POST /gallery')).toEqual([])
})

test('a very long response arrives complete', async () => {
  await openCloudHub(hub.home.hubId)
  // A quarter of the limit still fits, so unlike the oversized response above, this one must
  // arrive over the relay unchanged.
  const rooms = 'x'.repeat(MESSAGE_LIMIT / 4)
  hub.faults.fail('GET /rooms', 200, { rooms })
  expect(await apiJson('/rooms')).toEqual({ rooms })
})

test('a slow request has no timeout, and is never sent a second time', async () => {
  // The clock has to be faked before the request is sent, because a timeout would be set at that
  // moment. The 600 seconds below are twenty times the normal limit of 30.
  vi.useFakeTimers()
  let id = ''
  // The exchange makes up the id itself, so the test picks it out of the sent request to be able
  // to answer it.
  const exchange = createExchange((request) => (id = request.id))
  const patient = exchange.sendAndWait({ method: 'POST', path: '/', headers: {} }, true)
  vi.advanceTimersByTime(600_000)
  vi.useRealTimers()
  exchange.handleResponse({ id, body: 'done' })
  expect(await patient).toMatchObject({ status: 200, body: 'done' })

  await openCloudHub(hub.home.hubId)
  const path = '/integrations/matter/connection/reconnect'
  const release = hub.faults.hold(`POST ${path}`)
  const lost = apiSend('POST', path, null, { slow: true })
  // The request may fail before the test looks at it. This handler keeps Node from reporting an
  // unhandled rejection, and `lost` itself still rejects for the check below.
  lost.catch(() => {})
  // The relay keeps requests in order. So when `/areas` has its response, the hub has also received
  // the request above.
  await apiJson('/areas')
  await cloud.dropRelays()
  await expect(lost).rejects.toThrow('The connection was lost')
  release()
  // The hub may already be carrying out the request, so no copy of it may reach the cloud by HTTP.
  expect(cloud.journal.of(`POST ${path}`)).toEqual([])
})

test('a change from before the phone slept is not sent when it wakes up', async () => {
  const path = '/devices/living-ceiling/values/on_off/control'
  const ask = () => {
    const answer = apiSend('POST', path, { value: true })
    answer.catch(() => {})
    return answer
  }
  // Only `Date` is faked and jumps ahead by ten minutes. Real timers keep running, because the
  // relay and the waiting in this test depend on them.
  const sleep = () => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 })
  const sent = () => [hub, cloud].map(({ journal }) => journal.of(`POST ${path}`).length)

  // The device sleeps while the request waits for the relay to open.
  const opening = openCloudHub(hub.home.hubId)
  let asked = ask()
  sleep()
  await opening
  await expect(asked).rejects.toThrow("The home can't be reached")
  expect(sent()).toEqual([0, 0])

  // The device sleeps while the request waits for a response that never arrives.
  vi.useRealTimers()
  const release = hub.faults.hold(`POST ${path}`)
  asked = ask()
  await apiJson('/areas')
  sleep()
  await cloud.dropRelays()
  await expect(asked).rejects.toThrow("The home can't be reached")
  vi.useRealTimers()
  release()
  // Only the cloud's count is checked, because the hub had received the request before the relay
  // was lost. A 1 here would mean that the old change was sent again by HTTP.
  expect(sent()[1]).toBe(0)
})

test('a lost relay is reported, and opens again by itself', async () => {
  await openCloudHub(hub.home.hubId)
  await vi.waitFor(() => expect(hubOnline.value).toBe(true))
  hub.faults.delay('GET /rooms', 500)
  const pending = apiJson('/rooms')
  pending.catch(() => {})
  // After 50 ms the request is on its way, but its response is delayed by 500 ms. So the relay is
  // lost in between.
  await new Promise((resolve) => setTimeout(resolve, 50))

  await cloud.dropRelays()
  // The request isn't slow, so it is repeated by HTTP after the loss. The error seen here is the
  // answer to that second attempt.
  await expect(pending).rejects.toThrow('Your hub is not connected')
  await vi.waitFor(() => expect(hubOnline.value).toBe(false))
  await expect(apiJson('/areas')).rejects.toThrow('Your hub is not connected')

  await vi.waitFor(() => expect(hubOnline.value).toBe(true))
  expect(await apiJson('/areas')).not.toHaveLength(0)
})

test('a lost relay opens at once when the user taps', async () => {
  await openCloudHub(hub.home.hubId)
  await vi.waitFor(() => expect(hubOnline.value).toBe(true))
  await cloud.dropRelays()
  await vi.waitFor(() => expect(hubOnline.value).toBe(false))
  taps.forEach((tap) => tap())
  expect(await apiJson('/areas')).not.toHaveLength(0)
})

test('a hub that the user chooses while a relay opens doesn’t get the cloud account’s token', async () => {
  const relay = useWebrtcStore()
  // Calls the store directly, because `openCloudHub` would also switch to cloud mode. The other
  // hub is then chosen before the relay has opened.
  const opening = relay.connectToHub(hub.home.hubId, useAuthStore().cloudAccessToken!)
  setActiveHub('localhost', hub.port)
  await opening
  expect(await relay.whenOpen()).toBe(true)
  await cloud.dropRelays()
  await vi.waitFor(() => expect(relay.connected).toBe(false))
  taps.forEach((tap) => tap())
  // A tap normally reopens a lost relay at once. Here it must not even start, since the active hub
  // is no longer the one in the cloud.
  expect(relay.connecting).toBe(false)
})

test('if the hub misses the WebRTC offer after a change of networks, a new one is sent', async () => {
  await openCloudHub(hub.home.hubId)
  await vi.waitFor(() => expect(hubOnline.value).toBe(true))
  const offer = vi.spyOn(RTCPeerConnection.prototype, 'createOffer')
  // The first offer never settles, so it is never sent. Later calls use the real method again,
  // which lets the next attempt succeed.
  offer.mockReturnValueOnce(new Promise(() => {}))
  cloud.dropSignalling()
  await vi.waitFor(() => expect(offer).toHaveBeenCalled())

  // Shorten the timeout for opening a relay. It can be recognised by its 15 seconds, because no
  // other timer here takes that long.
  const { setTimeout } = globalThis
  const hurry = vi.spyOn(globalThis, 'setTimeout')
  // Calls the real `setTimeout` saved above, because calling the spied one would never end. A wait
  // of 15,000 ms becomes 3000, and others keep their length.
  hurry.mockImplementation(((run: () => void, ms: number) =>
    setTimeout(run, ms === 15_000 ? 3000 : ms)) as typeof setTimeout)
  await vi.waitFor(() => expect(hubOnline.value).toBe(true))
  hurry.mockRestore()
})

test('if the cloud sign-in has expired, a lost relay ends the session', async () => {
  await openCloudHub(hub.home.hubId)
  // The open relay doesn't notice the changed token. It matters only when the relay is lost and
  // has to be opened again.
  useAuthStore().cloudAccessToken = 'run-out'
  await cloud.dropRelays()
  const isSignedIn = () => useAuthStore().isCloudAuthenticated
  await vi.waitFor(() => expect(isSignedIn()).toBe(false))
  expect(useWebrtcStore().hubId).toBeNull()
})

test('signing out of the cloud account closes the relay', async () => {
  await openCloudHub(hub.home.hubId)
  useAuthStore().logoutFromCloud()
  // There is no waiting before this check, so signing out has to close the relay and reset the hub
  // at once.
  expect(useWebrtcStore()).toMatchObject({ connected: false, hubId: null })
  expect(useAuthStore().user).toBeNull()
})

test('the window that links a music account opens the relay of its home first', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
  await openCloudHub(hub.home.hubId)
  expectMusicAccount('media')
  // Imitates the new window, which starts without a relay. What it knows about the home has to
  // come from the storage.
  useWebrtcStore().disconnect()
  await expect(connectMusicAccount('old-code')).rejects.toThrow('This code is not valid')
  // The journal is the hub's own, so one entry proves that the code got there, although the relay
  // was closed before.
  expect(hub.journal.of('POST /integrations/media/spotify/callback')).toHaveLength(1)
})

test('opening a cloud hub leaves the local hub, and returns to it after a failure', async () => {
  const { cloudApiUrl } = getRuntimeConfig()
  const auth = useAuthStore()
  expect(
    (await auth.loginToHub('localhost', hub.port, 'jonas@home.example', 'sunflower')).success,
  ).toBe(true)
  await useEntitiesStore().initialize()
  // A copy, so that later changes to the configuration can't alter the expected values as well.
  const local = { ...getRuntimeConfig() }
  expect(local.mode).toBe('local')

  await expect(openCloudHub('hub-lake-cabin')).rejects.toThrow('Failed to create WebRTC session')
  expect(getRuntimeConfig()).toEqual(local)
  // The restored configuration alone isn't enough. The local user's id shows that the sign-in to
  // the local hub is back, too.
  expect(await apiJson('/auth/me')).toMatchObject({ id: 'jonas' })

  await openCloudHub(hub.home.hubId)
  expect(getRuntimeConfig()).toMatchObject({ mode: 'cloud', apiUrl: cloudApiUrl })
  expect(await apiJson('/auth/me')).toMatchObject({ id: 'anna' })
})

test('a user who signs in to a local hub while a cloud hub opens stays at the local one', async () => {
  const auth = useAuthStore()
  const enter = (name: string) =>
    auth.loginToHub('localhost', hub.port, `${name}@home.example`, 'sunflower')
  await enter('jonas')
  const opening = openCloudHub(hub.home.hubId)
  await enter('anna')
  // The second login ends cloud mode, which makes the attempt outdated. It then returns false
  // without restoring the earlier hub, as that would undo the new login.
  expect(await opening).toBe(false)
  expect(getRuntimeConfig()).toMatchObject({ mode: 'local', hub: `localhost:${hub.port}` })
  expect(await apiJson('/auth/me')).toMatchObject({ id: 'anna' })
})
