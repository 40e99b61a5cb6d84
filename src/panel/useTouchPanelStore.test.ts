// @vitest-environment node
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { startHub, type RunningHub } from '../../hub/server'
import { issueToken } from '../../hub/sessions'
import { useTouchPanelStore } from './useTouchPanelStore'

/**
 * Stands in for the device's storage. It outlives each Pinia instance and isn't emptied between
 * tests, so a new store sees earlier values only when restoreState reads them.
 */
const stored = new Map<string, string>()
const registrations: object[] = []
let hub: RunningHub
let panel: ReturnType<typeof useTouchPanelStore>

beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  hub = await startHub({ drift: false })
  hub.hub.io.on('connection', (socket) => {
    socket.on('touch:register', (panel: object) => registrations.push(panel))
  })
  // The node environment has no browser page, so these globals are put in place before the
  // configuration is loaded.
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('location', new URL(hub.url))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  })
  await loadRuntimeConfig()
  setActiveHub('localhost', hub.port)
})
beforeEach(() => startAnew())
afterAll(async () => {
  useSocketStore().disconnect()
  await hub.stop()
})

/**
 * Imitates a restart: the refs are lost and `stored` remains. Disposing the old Pinia first stops
 * the effects of its stores, so that they don't react alongside the new ones.
 */
function startAnew() {
  const before = getActivePinia()
  if (before) disposePinia(before)
  setActivePinia(createPinia())
  panel = useTouchPanelStore()
}

test('a paired panel is itself again after a restart, whoever was signed in before', async () => {
  const deviceToken = issueToken('panel', 'hall')
  const pairing = { deviceToken, panelId: 'hall', panel: { roomId: 'hallway' } }
  // Despite its name, `fail` is used here with status 200 to supply a successful answer.
  hub.faults.fail('POST /auth/pair-device', 200, pairing)
  await panel.pairWithPin('123456')
  const registered = { hardwareType: 'TABLET', roomId: 'hallway', connected: true, panelId: 'hall' }
  // pairWithPin may resolve before the socket is open, because goOnline doesn't wait for the
  // connection. The registration is therefore awaited separately.
  await vi.waitFor(() => expect(registrations).toEqual([registered]))

  useSocketStore().disconnect()
  startAnew()
  // A person's unusable access token is left in place, to show that the restored panel registers
  // and loads the rooms in spite of it.
  useAuthStore().accessToken = 'run-out'
  // Two calls at once must lead to one more registration, not two, so the list below has exactly
  // two entries.
  await Promise.all([panel.restoreState(), panel.restoreState()])
  await vi.waitFor(() => expect(registrations).toEqual([registered, registered]))
  expect(await apiJson('/rooms')).toBeInstanceOf(Array)

  // Leaving panel mode keeps the device token; unpairing removes it from memory and from storage.
  await panel.disablePanelMode()
  expect(panel.isPaired).toBe(true)
  await panel.unpair()
  expect(panel.isPaired).toBe(false)
  expect(stored.has('touch_device_token')).toBe(false)
})

test('a refused pairing changes nothing and says why', async () => {
  hub.faults.fail('POST /auth/pair-device', 400, { error: 'This PIN has run out' })
  // The request rejects before the store assigns anything, so both flags keep their initial false.
  await expect(panel.pairWithPin('000000')).rejects.toThrow('This PIN has run out')
  expect(panel.isPaired || panel.isPanelMode).toBe(false)
})

test('the PIN opens a panel that has none, or when it is exactly right', async () => {
  expect(panel.verifyAdminPin('1')).toBe(true)
  await panel.setLocalExitPin('1234')
  // The same digits in another order must not match.
  expect(panel.verifyAdminPin('1243')).toBe(false)
  expect(panel.verifyAdminPin('1234')).toBe(true)
})
