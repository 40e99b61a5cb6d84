// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { useToastStore } from '@/shell/useToastStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { deviceLabel, type UserDevice } from './userDevices'
import { useUserDevicesStore } from './useUserDevicesStore'

let store: ReturnType<typeof useUserDevicesStore>
/**
 * Searches the store's list again on each call, so that a check inside `waitFor` sees the current
 * entry.
 */
const device = (id: string) => store.devices.find((one) => one.id === id)
const TABLET = 'tablet-of-jonas'

runHub()
beforeAll(() => {
  store = useUserDevicesStore()
})
beforeEach(() => signIn())

test('the list follows events and changes, even those that happen while it is loading', async () => {
  // Holding the response lets the event below arrive while the list is still loading.
  const answer = hub.faults.hold('GET /connected-devices')
  const reading = store.fetchOnline()
  hub.hub.emit('userDevice:online', { id: TABLET, hasCamera: true })
  await vi.waitFor(() => expect(device(TABLET)).toBeDefined())
  answer()
  await reading
  // The event carried no name, so this match needs both the loaded record and the event.
  const told = { name: 'Jonas’ tablet', isOnline: true, hasCamera: true }
  expect(device(TABLET)).toMatchObject(told)

  await store.renameDevice(TABLET, 'Kitchen tablet')
  expect(device(TABLET)?.name).toBe('Kitchen tablet')
  await expect(store.renameDevice(TABLET, 'x'.repeat(81))).rejects.toThrow('too long')
  // The fixed body is the list from before the next rename and the offline event. When it arrives
  // last, it must not undo these two newer changes.
  hub.faults.fail('GET /connected-devices', 200, store.devices)
  const oldAnswer = hub.faults.hold('GET /connected-devices')
  const rereading = store.fetchOnline()
  await store.renameDevice(TABLET, 'Hall tablet')
  hub.hub.emit('userDevice:offline', { id: TABLET })
  await vi.waitFor(() => expect(device(TABLET)?.isOnline).toBe(false))
  oldAnswer()
  await rereading
  expect(device(TABLET)).toMatchObject({ name: 'Hall tablet', isOnline: false })

  hub.faults.fail('GET /connected-devices', 503, { error: 'Not now' })
  await expect(store.fetchOnline()).rejects.toThrow('Not now')
  // A failed reload sets `error` but keeps the devices that were loaded before.
  expect([store.error, store.initialized, store.devices.length > 0]).toEqual([
    'Not now',
    true,
    true,
  ])

  useAuthStore().logout()
  expect([store.devices, store.initialized]).toEqual([[], false])
})

// Signs in again after the previous test's logout and never calls `fetchOnline`, so the toast
// can't depend on a loaded list.
test('an announcement is shown once, even if the list was never loaded', async () => {
  hub.hub.emitTo('user:anna', 'userDevice:announce', { text: 'Dinner', volume: 0 })
  await vi.waitFor(() => expect(useToastStore().toasts).toHaveLength(1))
  expect(useToastStore().toasts[0]?.message).toBe('📢 Dinner')
})

// An empty name counts as missing, so the label is built from the user, the platform and the kind.
// Without any fields, "User" and "Desktop" fill the gaps.
test.each<[string, Partial<UserDevice>]>([
  ['Anna’s own', { name: 'Anna’s own', deviceType: 'mobile' }],
  ["Anna's Android Phone", { user: { name: 'Anna' }, platform: 'Android', deviceType: 'mobile' }],
  ["User's Tablet", { name: '', deviceType: 'tablet' }],
  ["User's Desktop", {}],
])('a device is called %s', (label, fields) => {
  expect(deviceLabel({ id: '1', isOnline: true, ...fields })).toBe(label)
})
