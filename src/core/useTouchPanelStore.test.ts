// @vitest-environment node
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { abortSignIn } from '@/core/signInAttempt'
import { dispatchHubEvent } from '@/core/hubEvents'
import { chosenHub, loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { getAudioVolume } from '@/media/audio/audioQueue'
import { useThisPanelStore } from '@/panel/useThisPanelStore'
import { startHub, type RunningHub } from '../../hub/server'
import { useTouchPanelStore } from './useTouchPanelStore'

/**
 * Backs both `localStorage` and `sessionStorage`. It outlives the stores, so a test can restart
 * the panel and still find what was saved before.
 */
const stored = new Map<string, string>()
const registrations: object[] = []
let hub: RunningHub
let panel: ReturnType<typeof useTouchPanelStore>

// One real hub serves all tests here, so changes to its panels and PINs carry over from one test
// to the next. The browser globals have to be in place before the configuration is loaded, and
// `window` is needed because the socket store calls `window.setTimeout`.
beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  hub = await startHub({ simulateActivity: false })
  hub.hub.io.on('connection', (socket) => {
    socket.on('touch:register', (panel: object) => registrations.push(panel))
  })
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('location', new URL(hub.url))
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  }
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('sessionStorage', storage)
  await loadRuntimeConfig()
  setActiveHub('localhost', hub.port)
})
// Storage is emptied before the stores are created, so that they can't pick up the previous test's
// pairing. The array is shortened in place because the hub's listener keeps pushing to the same
// one.
beforeEach(() => {
  stored.clear()
  registrations.length = 0
  startAnew()
})
afterEach(() => useSocketStore().disconnect())
afterAll(() => hub.stop())

async function signedIn(email: string): Promise<string> {
  const answer = await fetch(`${hub.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email, password: 'sunflower' }),
  })
  return ((await answer.json()) as { accessToken: string }).accessToken
}

/**
 * Simulates a restart: the state in memory is lost, but `stored` is kept. This doesn't close an
 * open socket, so a test has to disconnect first. Stores fetched earlier belong to the old Pinia
 * and have to be fetched again; only `panel` is replaced here.
 */
function startAnew() {
  const before = getActivePinia()
  if (before) disposePinia(before)
  setActivePinia(createPinia())
  panel = useTouchPanelStore()
}

/**
 * Reads the hub's map at each call, because a PIN that has been used for pairing can't be used
 * again.
 */
const freePin = () => [...hub.home.panelPins.keys()][0]!

test('a panel stays paired after a restart, even if a user was signed in before', async () => {
  await panel.pairWithPin(freePin())
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(true))
  // Being connected isn't enough to register. The panel does that only once `useThisPanelStore`
  // has been created.
  expect(registrations).toEqual([])
  let self = useThisPanelStore()
  const panelId = 'terrace-panel'
  const registered = { hardwareType: 'TABLET', roomId: 'terrace', connected: true, panelId }
  await vi.waitFor(() => expect(self.panelStatus).toBe('ONLINE'))
  expect(registrations).toEqual([registered])
  dispatchHubEvent('touch:command', { command: 'media:set_mute', payload: { muted: true } })

  useSocketStore().disconnect()
  startAnew()
  // A stale user token must not get in the way: in panel mode, requests are signed with the device
  // token. The request for `/rooms` below would fail if this one were sent.
  useAuthStore().accessToken = 'run-out'
  // Both calls share one run of `restoreState`, so the panel connects once. That is why exactly
  // two registrations are expected below: one from before the restart and one from after it.
  await Promise.all([panel.restoreState(), panel.restoreState()])
  self = useThisPanelStore()
  await vi.waitFor(() => expect(self.activePages).toHaveLength(1))
  expect(registrations).toEqual([registered, registered])
  expect([self.muted, getAudioVolume()]).toEqual([true, 0])
  expect(await apiJson('/rooms')).toBeInstanceOf(Array)

  // Leaving panel mode keeps the device token, so the device still counts as paired. Only `unpair`
  // deletes it.
  await panel.disablePanelMode()
  expect(panel.isPaired).toBe(true)
  await panel.unpair()
  expect(panel.isPaired).toBe(false)
  expect(stored.has('touch_device_token')).toBe(false)
  expect(useSocketStore().socket).toBeNull()
})

test('the panel’s settings in the hub replace those that were entered on the panel', async () => {
  await panel.pairWithPin(freePin())
  const self = useThisPanelStore()
  await vi.waitFor(() => expect(self.isRegistered).toBe(true))
  await panel.setLocalExitPin('2468')
  self.registerWithServer()
  await vi.waitFor(() => expect(registrations.length).toBeGreaterThan(1))
  const admin = await signedIn('anna@home.example')
  const change = (body: object) =>
    fetch(`${hub.url}/api/touch-panels/terrace-panel`, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${admin}` },
      body: JSON.stringify(body),
    })
  // Zero is a real setting for both values and must not be treated as missing.
  await change({ config: { screensaverTimeout: 0 }, volume: 0 })
  await vi.waitFor(() => expect(self.panelConfig).toEqual({ screensaverTimeout: 0 }))
  expect(self.volume).toBe(0)
  expect(panel.verifyAdminPin('2468')).toBe(true)
  expect(panel.verifyAdminPin('1')).toBe(false)

  // A null clears a value, whereas a field that is left out stays as it was. The configuration is
  // merged: the timeout of 0 from the first change remains beside the new `themeMode`.
  await change({ config: { themeMode: 'light' }, roomId: null, adminPin: null })
  await vi.waitFor(() => expect(panel.adminPin).toBeNull())
  expect(self.panelConfig).toEqual({ screensaverTimeout: 0, themeMode: 'light' })
  expect(panel.roomId).toBeNull()
  expect(stored.has('touch_panel_admin_pin')).toBe(false)

  // The panel's volume must not apply to the next user's notifications.
  expect(getAudioVolume()).toBe(0)
  await panel.disablePanelMode()
  expect(getAudioVolume()).toBe(1)
})

test('a panel that has no room any more forgets its old one', async () => {
  const record = hub.home.panels.find(({ id }) => id === 'terrace-panel')!
  // All three have to end as null. `pair` turns a missing room into null, since `saveIdentity`
  // would take undefined as "unchanged" and keep `terrace`; `saveIdentity` itself turns the empty
  // string into null.
  for (const noRoom of [null, '', undefined]) {
    record.roomId = 'terrace'
    await panel.pairWithPin(freePin())
    expect(stored.get('touch_panel_room_id')).toBe('terrace')
    record.roomId = noRoom
    await panel.pairWithPin(freePin())
    expect(panel.roomId).toBeNull()
    expect(stored.has('touch_panel_room_id')).toBe(false)
  }

  // The room can also be removed while the panel is switched off.
  record.roomId = 'terrace'
  await panel.pairWithPin(freePin())
  record.roomId = null
  useThisPanelStore()
  await vi.waitFor(() => expect(panel.roomId).toBeNull())
})

test('leaving the panel’s pages doesn’t sign in the user who paired the device', async () => {
  expect(await useAuthStore().login('anna@home.example', 'sunflower')).toBe(true)
  await panel.pairWithPin(freePin())
  await vi.waitFor(() => expect(useThisPanelStore().panelStatus).toBe('ONLINE'))
  // Pairing has already signed the user out, so neither leaving the panel nor the restart may
  // bring the account back.
  await panel.unpair()
  startAnew()
  expect(useAuthStore().isAuthenticated).toBe(false)
  expect(stored.has('refreshToken')).toBe(false)
})

test('a browser uses another hub only while it is that hub’s panel', async () => {
  const own = chosenHub()
  const other = await startHub({ simulateActivity: false })
  const statusThere = () => other.home.panels.find(({ id }) => id === 'terrace-panel')!.status
  const place = { ip: 'localhost', port: other.port }
  // The hub is switched only after it has accepted the device, so a wrong PIN leaves the browser
  // on its own hub.
  await expect(panel.pairWithPin('000000', 'touch', place)).rejects.toThrow('Invalid')
  expect(chosenHub()).toBe(own)

  await panel.pairWithPin([...other.home.panelPins.keys()][0]!, 'touch', place)
  useThisPanelStore()
  await vi.waitFor(() => expect(statusThere()).toBe('ONLINE'))
  await panel.disablePanelMode()
  expect(chosenHub()).toBe(own)

  // Leaving panel mode removed this key but kept the token and the hub's address. With the key
  // back, `restoreState` finds that the stored hub differs from the present one and switches to it
  // temporarily.
  stored.set('touch_panel_mode', 'true')
  startAnew()
  await panel.restoreState()
  expect(chosenHub()).toBe(`localhost:${other.port}`)
  expect(await apiJson('/rooms')).toBeInstanceOf(Array)
  await panel.unpair()
  expect(chosenHub()).toBe(own)
  await other.stop()
})

test('a panel that was paired by an earlier version keeps its hub', async () => {
  await panel.pairWithPin(freePin())
  const own = chosenHub()
  // Without this entry, `restoreState` gets null for the hub and stores the one in use.
  stored.delete('touch_device_hub')
  useSocketStore().disconnect()
  startAnew()
  await panel.restoreState()
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(true))
  expect(stored.get('touch_device_hub')).toBe(own)
})

test('the phone app keeps the chosen hub, and signs out of the previous one', async () => {
  const goBack = setActiveHub('localhost', hub.port)
  expect(await useAuthStore().login('anna@home.example', 'sunflower')).toBe(true)
  // `chooseHub` returns without doing anything unless the app runs in a shell, which this global
  // imitates.
  vi.stubGlobal('electronAPI', {})
  await panel.chooseHub({ ip: '10.0.0.7', port: 16161 })
  // `vi.unstubAllGlobals` would also remove the window, location and storage that `beforeAll` set
  // up for the remaining tests.
  vi.stubGlobal('electronAPI', undefined)
  expect(useAuthStore().isAuthenticated).toBe(false)
  expect(stored.get('yavo_active_hub_ip')).toBe('10.0.0.7')
  goBack()
})

test('a refused pairing changes nothing, and throws the reason', async () => {
  hub.faults.fail('POST /auth/pair-device', 400, { error: 'This PIN has run out' })
  await expect(panel.pairWithPin('000000')).rejects.toThrow('This PIN has run out')
  expect(panel.isPaired || panel.isPanelMode).toBe(false)
})

test('entering the same PIN again uses the response to the first request', async () => {
  const pin = '135790'
  hub.home.panelPins.set(pin, { panelId: 'terrace-panel', expiresAt: Date.now() + 60_000 })
  const answer = hub.faults.hold('POST /auth/pair-device')
  const left = panel.pairWithPin(pin)
  // Aborting rejects the caller's promise, but the request goes on and stays in `pendingPairing`.
  // The second call has the same hub and PIN, so it takes that response. Success clears the entry,
  // so the third call sends a new request and the hub refuses the used PIN.
  abortSignIn()
  answer()
  await expect(left).rejects.toThrow()
  expect(panel.isPaired).toBe(false)
  await panel.pairWithPin(pin)
  expect(panel.panelId).toBe('terrace-panel')
  await expect(panel.pairWithPin(pin)).rejects.toThrow('Invalid or expired PIN')
})

test('only the exact PIN is accepted, or any if the panel has none', async () => {
  expect(panel.verifyAdminPin('1')).toBe(true)
  // This panel isn't paired and has no `panelId`, so the PIN is stored only locally and nothing is
  // sent to the hub.
  await panel.setLocalExitPin('1234')
  expect(panel.verifyAdminPin('1243')).toBe(false)
  expect(panel.verifyAdminPin('1234')).toBe(true)
})
