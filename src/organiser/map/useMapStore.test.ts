// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { setHubLink } from '@/core/hubEvents'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useMapStore } from './useMapStore'

/**
 * Both the store and the hub are shared by all tests here, so each test starts by signing in and
 * loading again.
 */
let map: ReturnType<typeof useMapStore>

const userOf = (userId: string) => map.userLocations.find((user) => user.userId === userId)
const sendLocation = (userId: string, latitude: number) =>
  hub.hub.emit('location:update', {
    userId,
    deviceId: `phone-${userId}-1`,
    latitude,
    longitude: 14.5,
    accuracy: 7,
    timestamp: '2026-01-31T12:00:00.000Z',
  })

runHub()
beforeAll(() => {
  map = useMapStore()
})
beforeEach(async () => {
  await signIn()
  await map.loadAll()
})

test('positions are updated by events while the map is open', async () => {
  // Milena is in the list but has no known position. If she were missing, the value would be
  // undefined and this would fail.
  expect(userOf('milena')?.latitude).toBeNaN()
  map.setupSocketListeners()
  // The stranger's event goes first, so it has had its turn by the time Jonas has moved. Only then
  // does the check for the stranger's absence mean something.
  sendLocation('a-stranger', 1)
  sendLocation('jonas', 46.1)
  await vi.waitFor(() => expect(userOf('jonas')?.latitude).toBe(46.1))
  expect(userOf('jonas')).toMatchObject({
    accuracy: 7,
    lastUpdate: '2026-01-31T12:00:00.000Z',
    devices: [{ id: 'phone-jonas-1', latitude: 46.1, locationAccuracy: 7 }],
  })
  expect(userOf('a-stranger')).toBeUndefined()

  // The response holds the list as it is now, with Jonas at 46.1, and is held back until `answer`
  // is called. The event with 46.2 arrives in between, and the older response must not undo it.
  hub.faults.fail('GET /presence/locations', 200, map.userLocations)
  const answer = hub.faults.hold('GET /presence/locations')
  const reading = map.fetchUserLocations()
  sendLocation('jonas', 46.2)
  await vi.waitFor(() => expect(userOf('jonas')?.latitude).toBe(46.2))
  answer()
  await reading
  expect(userOf('jonas')?.latitude).toBe(46.2)

  // A zone event makes the store read the positions again. The hub's own list never had 46.2, so
  // that value disappears.
  hub.hub.emit('presence:zone-event', {})
  await vi.waitFor(() => expect(userOf('jonas')?.latitude).not.toBe(46.2))

  map.teardownSocketListeners()
  hub.journal.clear()
  setHubLink('relay', true)
  setHubLink('relay', false)
  hub.hub.emit('presence:zone-event', {})
  sendLocation('jonas', 47)
  // This request gives the events above time to arrive before the test checks that they had no
  // effect.
  await map.fetchZones()
  expect(userOf('jonas')?.latitude).not.toBe(47)
  expect(hub.journal.of('GET /presence/locations')).toHaveLength(0)
})

test('zones can be created, changed and deleted, and a refused change is not shown', async () => {
  const garden = { name: 'Garden', latitude: 46, longitude: 14, radiusMeters: 60, isGlobal: false }
  // The first response is lost, so the caller gets null. Trying again must return the zone and
  // leave just one Garden in the list.
  hub.faults.lose('POST /presence/zones')
  expect(await map.createZone(garden)).toBeNull()
  const created = await map.createZone(garden)
  expect(map.zones.filter(({ name }) => name === 'Garden')).toHaveLength(1)
  expect(created).toMatchObject(garden)
  const id = created!.id

  // The hub refuses a radius of 10, and its message names the field.
  expect(await map.updateZone(id, { name: 'Garden', radiusMeters: 10 })).toBeNull()
  expect(map.error).toContain('radiusMeters')
  await map.updateZone(id, { name: 'Orchard', radiusMeters: 90 })
  expect(map.zones.at(-1)).toMatchObject({ ...garden, name: 'Orchard', radiusMeters: 90 })

  // Only the first attempt fails: the zone stays in the list until the second one succeeds.
  hub.faults.fail(`DELETE /presence/zones/${id}`, 503)
  expect(await map.deleteZone(id)).toBe(false)
  expect(map.zones.at(-1)?.id).toBe(id)
  expect(await map.deleteZone(id)).toBe(true)
  expect(map.zones.some((zone) => zone.id === id)).toBe(false)
})

test('the history belongs to the person who was selected last, even if an earlier response is late', async () => {
  // Jonas is requested first but answered last, so his history must not replace Anna's.
  hub.faults.delay('GET /presence/history', 300)
  const late = map.fetchPresenceHistory('jonas')
  await map.fetchPresenceHistory('anna', 5)
  await late
  expect(map.historyUserId).toBe('anna')
  expect(map.presenceHistory).toHaveLength(5)

  useAuthStore().logout()
  expect(map.presenceHistory).toEqual([])
  expect(map.userLocations).toEqual([])
})
