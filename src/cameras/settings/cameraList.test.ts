// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { initialSettings, readCameraSettings, saveCameraSettings } from './cameraSettings'
import { doorphoneSettingsOf, saveDoorphone } from './editor/doorphone'
import { useStreamSettings } from './editor/useStreamSettings'
import { useCameraList } from './useCameraList'
import { useDiscovery } from './useDiscovery'

/* Tests the camera settings against the demonstration hub. */

runHub()
// Each test starts with a new Pinia, so no store state carries over from the test before.
beforeEach(async () => {
  setActivePinia(createPinia())
  await signIn()
})

/**
 * Opens the list in an effect scope of its own, because there is no component here whose end would
 * stop its effects. The caller has to call `close` for that. `camera` searches the list anew on
 * each call, so it also finds an object that has replaced an earlier one.
 */
async function openList() {
  const scope = effectScope()
  const list = scope.run(() => useCameraList('cameras'))!
  await vi.waitFor(() => expect(list.listState.loaded).toBe(true))
  const camera = (id: string) => list.listState.cameras.find(({ cameraId }) => cameraId === id)!
  return { list, camera, close: () => scope.stop() }
}

test("a camera can be reconnected, and the hub's events update the list", async () => {
  const { list, camera, close } = await openList()
  // The statistics may arrive later than the list that `openList` waits for, so they get a wait of
  // their own, of up to five seconds.
  await vi.waitFor(
    () => expect(list.stats.get('garden-camera')?.recordingCount).toBeGreaterThan(1),
    5000,
  )
  expect(camera('garage-camera').connected).toBe(false)
  expect(await list.reconnect(camera('garage-camera'))).toBe(true)
  expect(camera('garage-camera').connected).toBe(true)

  hub.hub.emit('camera:updated', { cameraId: 'garden-camera', cameraName: 'Orchard' })
  // An event for an id that isn't in the list must not add a camera. The length check at the end
  // of the test covers this.
  hub.hub.emit('camera:updated', { cameraId: 'elsewhere', cameraName: 'Stranger' })
  hub.hub.emit('camera:privacy_blur', { cameraId: 'garden-camera', privacyBlurActive: false })
  await vi.waitFor(() =>
    expect(camera('garden-camera')).toMatchObject({
      cameraName: 'Orchard',
      privacyBlurActive: false,
    }),
  )
  expect(list.listState.cameras).toHaveLength(4)
  close()
})

test('the search leaves out cameras that the hub already has', async () => {
  const { list, close } = await openList()
  const known = () => [
    ...list.listState.cameras,
    { cameraId: 'new', cameraName: 'New', hostname: 'TERRACE.local' },
  ]
  // None of these may count as new. For example, `terrace.LOCAL` differs from the known
  // `TERRACE.local` only in case, and the last camera has no hostname at all.
  const cameras = [{ hostname: 'terrace.LOCAL' }, { hostname: '192.168.1.71' }, { name: 'No host' }]
  const discovery = useDiscovery('cameras', known)
  await discovery.run()
  expect(discovery.newCameras.map(({ hostname }) => hostname)).toEqual([
    '192.168.1.77',
    '192.168.1.78',
  ])
  expect(discovery.open).toBe(true)

  // With status 200, `fail` simply sets the answer. As it holds nothing new, the second run has to
  // close what the first one opened.
  hub.faults.fail('POST /integrations/cameras/cameras/discover', 200, { data: { cameras } })
  await discovery.run()
  expect(discovery).toMatchObject({ open: false, running: false })
  close()
})

test('settings that are missing or empty on the hub get their defaults', async () => {
  const initial = { ...initialSettings(), recording_retention_days: 30, max_storage_gb: 0 }
  expect(await readCameraSettings('cameras')).toEqual(initial)
  // The 0 days are replaced by the default of 30, and settings that are left out get their
  // defaults too. Only the 45 seconds are kept, so `stored` differs from `initial` in that one
  // field.
  const answer = {
    recording_retention_days: 0,
    default_username: '',
    snapshot_refresh_rate_seconds: 45,
  }
  hub.faults.fail('GET /integrations/cameras/camera-settings', 200, answer)
  const stored = { ...initial, snapshot_refresh_rate_seconds: 45 }
  expect(await readCameraSettings('cameras')).toEqual(stored)
  // A failed request has to reject. If it gave the defaults instead, they would look like stored
  // settings and could be saved over the real ones.
  hub.faults.fail('GET /integrations/cameras/camera-settings', 503, {})
  await expect(readCameraSettings('cameras')).rejects.toThrow()

  await saveCameraSettings('cameras', { ...stored, default_username: 'viewer' })
  expect(hub.home.integrations.find(({ id }) => id === 'cameras')!.config).toMatchObject({
    default_username: 'viewer',
  })
})

test('clearing the way to open a door is sent to the hub, and so is clearing the stream profile', async () => {
  const { camera, close } = await openList()
  const settings = doorphoneSettingsOf(camera('front-door-camera'))
  expect(settings).toMatchObject({ sip_enabled: true, sip_password: '', sip_door_open_value: '#' })
  const emptied = { ...settings, sip_door_open_method: '' }
  await saveDoorphone('front-door-camera', emptied, settings)
  // The emptied method is sent as an empty string, because a field left out of a PATCH would
  // normally keep its old value. The password, which was empty before as well, is left out.
  expect(hub.journal.of('PATCH /intercom/cameras/front-door-camera/sip')[0]!.body).toEqual({
    sip_enabled: true,
    sip_auto_answer: false,
    sip_username: 'doorbell',
    sip_door_open_method: '',
    sip_door_open_value: '#',
  })
  const none = doorphoneSettingsOf(camera('garden-camera'))
  await saveDoorphone('garden-camera', none, none)
  // Here the settings before and after are the same object with no door method, so nothing was
  // cleared and only the two switches are sent.
  expect(hub.journal.of('PATCH /intercom/cameras/garden-camera/sip')[0]!.body).toEqual({
    sip_enabled: false,
    sip_auto_answer: false,
  })

  const { selection, profiles, apply } = useStreamSettings(camera('front-door-camera'))
  await vi.waitFor(() => expect(profiles.loading).toBe(false))
  expect(selection).toEqual({ profile: 'main', transport: '' })
  // An empty string in the selection means that nothing is chosen, and `apply` sends it as `null`.
  // The transport was empty from the start and is sent as `null` too.
  selection.profile = ''
  expect(await apply()).toBe(true)
  const put = hub.journal.of('PUT /cameras/front-door-camera/stream-profile')[0]!
  expect(put.body).toEqual({ stream_profile: null, rtsp_transport: null })
  close()
})
