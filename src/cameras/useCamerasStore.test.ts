// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn as signInPerson } from '../../tests/storeHub'
import { useCameraModal } from './useCameraModal'
import { useCamerasStore } from './useCamerasStore'

/* Tests which cameras a user gets to see, against the demonstration hub. */

let cameras: ReturnType<typeof useCamerasStore>

runHub()
beforeEach(() => {
  setActivePinia(createPinia())
  cameras = useCamerasStore()
})
// The record belongs to the hub, so a new Pinia doesn't reset it.
afterEach(() => {
  recordOf('garage-camera').hidden = false
})

/**
 * Returns the hub's own record. A change to it reaches the store only when the list is loaded
 * again.
 */
const recordOf = (id: string) => hub.home.cameras.find(({ cameraId }) => cameraId === id)!
const seen = () => cameras.visibleCameras.map(({ cameraName }) => cameraName)

async function signIn(email?: string) {
  await signInPerson(email)
  // Both calls must share one request: the first test expects a single journal entry for each
  // sign-in.
  await Promise.all([cameras.initialize(), cameras.initialize()])
}

test('only administrators see hidden cameras', async () => {
  recordOf('garage-camera').hidden = true
  await signIn('jonas@home.example')
  expect(seen()).toEqual(['Front Door', 'Garden'])
  useAuthStore().logout()

  await signIn()
  expect(seen()).toEqual(['Front Door', 'Garden', 'Garage'])
  expect(hub.journal.of('GET /cameras').map(({ path }) => path)).toEqual([
    '/api/cameras',
    '/api/cameras?includeHidden=true',
  ])
})

test('secret cameras appear after the PIN was entered, and only until the user signs out', async () => {
  await signIn()
  expect(cameras.hasSecretCameras).toBe(true)
  expect(await cameras.verifySecretPin('000000')).toBe(false)
  // A 500 doesn't tell whether the PIN is right, so verifySecretPin throws. For an ApiError with a
  // status below 500 it would return false.
  hub.faults.fail('POST /system/secret-pin/verify', 500)
  await expect(cameras.verifySecretPin('246810')).rejects.toThrow('Failure')
  expect(seen()).not.toContain('Nursery')
  expect(await cameras.verifySecretPin('246810')).toBe(true)
  expect(seen()).toContain('Nursery')
  // The dialog's state lives outside Pinia, so the end of the session has to close it separately.
  const modal = useCameraModal()
  modal.open({ cameraId: 'nursery-camera', cameraName: 'Nursery', hasPtz: false, hasAudio: true })

  useAuthStore().logout()
  expect(cameras.cameras).toEqual([])
  expect(modal.isOpen.value).toBe(false)
  await signIn()
  expect(seen()).not.toContain('Nursery')
})

test('a PIN that is confirmed after the user has signed out unlocks nothing', async () => {
  await signIn()
  // The delay leaves time to sign out and in again before the answer. verifySecretPin compares the
  // session with the one it began in, so even the same person's next session stays locked.
  hub.faults.delay('POST /system/secret-pin/verify', 100)
  const verified = cameras.verifySecretPin('246810')
  useAuthStore().logout()
  await signIn()
  expect(await verified).toBe(false)
  expect(cameras.secretUnlocked).toBe(false)
})

test("the hub's events keep the list current, and a reconnect reloads it", async () => {
  await signIn()
  hub.dropSockets()
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(false))
  // The hub sends no event for this change. Only the reload after the reconnect finds it.
  recordOf('garden-camera').cameraName = 'Orchard'
  await vi.waitFor(() => expect(seen()).toContain('Orchard'))
  recordOf('garden-camera').cameraName = 'Garden'
  await cameras.refresh()

  await cameras.setPrivacyBlur('front-door-camera', 15)
  const door = () => cameras.getCamera('front-door-camera')!
  await vi.waitFor(() => {
    const left = Date.parse(door().privacyBlurUntil!) - Date.now()
    // One decimal place tolerates a difference of less than 0.05 minutes, which is 3 seconds.
    expect(left / 60_000).toBeCloseTo(15, 1)
  })
  // Without minutes, the computed end is NaN, but an inactive blur sets privacyBlurUntil to null
  // anyway. The check of hasPtz shows that the update keeps the camera's other fields.
  hub.hub.emit('camera:privacy_blur', { cameraId: 'front-door-camera', privacyBlurActive: false })
  await vi.waitFor(() => expect(door()).toMatchObject({ privacyBlurUntil: null, hasPtz: true }))

  await cameras.updateCameraOrder([
    { cameraId: 'front-door-camera', displayOrder: 9, secret: false },
    { cameraId: 'garage-camera', displayOrder: 0, secret: false },
  ])
  expect(seen()).toEqual(['Garage', 'Garden', 'Front Door'])

  hub.hub.emit('camera:created', { cameraId: 'gate', cameraName: 'Gate' })
  hub.hub.emit('camera:created', { cameraId: 'gate', cameraName: 'Gate again' })
  // The deletion is sent last, so once Garden is gone, both creations were handled and the second
  // added no duplicate. Gate has no displayOrder, which counts as 0, so it comes before Front Door
  // with 9.
  hub.hub.emit('camera:deleted', { cameraId: 'garden-camera' })
  await vi.waitFor(() => expect(seen()).toEqual(['Garage', 'Gate', 'Front Door']))
})

test("a camera that is deleted while the list is loading doesn't come back", async () => {
  await signIn()
  // This prepared answer still contains Garden, as if the hub had read its list before the
  // deletion. It is held back until answer() is called.
  hub.faults.fail('GET /cameras', 200, cameras.cameras)
  const answer = hub.faults.hold('GET /cameras')
  const refreshed = cameras.refresh()
  hub.hub.emit('camera:deleted', { cameraId: 'garden-camera' })
  await vi.waitFor(() => expect(seen()).not.toContain('Garden'))
  answer()
  await refreshed
  expect(seen()).not.toContain('Garden')
})

test('if loading fails, the store has the reason, and the next call loads again', async () => {
  hub.faults.fail('GET /cameras', 503, { error: 'The cameras are starting' })
  await signIn()
  expect(cameras.error).toBe('The cameras are starting')
  // The failed load left loaded false, so this call sends a new request instead of doing nothing.
  await cameras.initialize()
  expect(cameras.loaded).toBe(true)
  // The request succeeds, but its content isn't a list of cameras. The store must report an error
  // and keep the cameras it has.
  hub.faults.fail('GET /cameras', 200, '{"unexpected":true}')
  await cameras.refresh()
  expect(cameras.error).toBeTruthy()
  expect(seen()).toContain('Garage')
})
