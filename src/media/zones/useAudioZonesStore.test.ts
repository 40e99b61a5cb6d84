// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { apiSend } from '@/core/transport'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useAudioZonesStore } from './useAudioZonesStore'

let zones: ReturnType<typeof useAudioZonesStore>
/**
 * Looks the state up anew on each call, because the store replaces state objects instead of
 * changing them.
 */
const state = (zoneId: string) => zones.playbackStates.get(zoneId)

runHub()
beforeAll(() => {
  zones = useAudioZonesStore()
})
beforeEach(() => signIn())

test('a command without a zone goes to the active one, or is not sent if there is none', async () => {
  // No zones have been loaded yet, so there is no active zone and the command returns without a
  // request.
  await zones.pause()
  expect(hub.journal.of('POST /audio-zones/downstairs/pause')).toHaveLength(0)

  await Promise.all([zones.initialize(), zones.initialize()])
  await zones.initialize()
  // The two simultaneous calls share one request, and the third sends another. Unlike the players
  // store, `initialize` loads again even if the list is already there.
  expect(hub.journal.of('GET /audio-zones')).toHaveLength(2)
  expect(zones.activeZone?.name).toBe('Downstairs')
  await zones.play()
  // The command's response doesn't change the state. The hub reports the result in an event, so
  // the test waits for it.
  await vi.waitFor(() => expect(zones.isPlaying).toBe(true))
  await zones.stop('downstairs')
  await vi.waitFor(() => expect(state('downstairs')?.state).toBe('IDLE'))

  useAuthStore().logout()
  expect([zones.zones, zones.activeZoneId, zones.playbackStates.size]).toEqual([[], null, 0])
})

test('zones and members can be added and removed, and after the active zone is deleted another one is active', async () => {
  await zones.initialize()
  const created = await zones.createZone('Attic', '')
  // The empty icon is left out of the body instead of being sent as ''.
  expect(hub.journal.of('POST /audio-zones')[0]!.body).toEqual({ name: 'Attic' })
  expect(created.members).toEqual([])

  const member = await zones.addMember(created.id, {
    panelId: 'hall-panel',
    memberName: 'Hall Panel',
  })
  // The hub's event about members makes the store fetch the zone's state, which contains the
  // member as well.
  await vi.waitFor(() => expect(state(created.id)?.members).toHaveLength(1))
  // The member has now come both from the response and from the fetched state, but must be listed
  // only once.
  expect(zones.zones.at(-1)!.members.map(({ id }) => id)).toEqual([member.id])
  await zones.removeMember(created.id, member.id)
  expect(zones.zones.at(-1)!.members).toEqual([])

  zones.setActiveZone(created.id)
  await zones.deleteZone(created.id)
  // The first remaining zone takes over when the active one is deleted.
  expect([zones.activeZoneId, zones.zones.length]).toEqual(['downstairs', 2])
  hub.faults.fail('DELETE /audio-zones/garden', 403, { error: 'Not you' })
  // The zone is removed only after the hub has agreed, so a refused deletion leaves both zones in
  // place.
  await expect(zones.deleteZone('garden')).rejects.toThrow('Not you')
  expect(zones.zones).toHaveLength(2)

  // Another user deletes the active zone.
  const { id } = await zones.createZone('Cellar')
  zones.setActiveZone(id)
  // Sent past the store, so the store still regards the deleted zone as active. The next load
  // doesn't contain it, and `onLoaded` then selects the first zone.
  await apiSend('DELETE', `/audio-zones/${id}`)
  await zones.initialize()
  expect(zones.activeZoneId).toBe('downstairs')
})

test('a zone that another user has created appears with its first member', async () => {
  await zones.initialize()
  const { id } = await apiSend<{ id: string }>('POST', '/audio-zones', { name: 'Bathroom' })
  const member = { panelId: 'bedroom-panel', memberName: 'Bedside Panel' }
  // The event about this member names a zone that the store doesn't know. It therefore reads the
  // whole list, which brings the zone's name and its member together.
  await apiSend('POST', `/audio-zones/${id}/members`, member)
  await vi.waitFor(() => expect(zones.zones.at(-1)).toMatchObject({ id, members: [member] }))
  // Deleting a zone that isn't active must not move the selection to the first zone.
  zones.setActiveZone('garden')
  await zones.deleteZone(id)
  expect(zones.activeZoneId).toBe('garden')
})

test('a zone that another user has deleted disappears, at the latest when a request for it returns 404', async () => {
  await zones.initialize()
  const { id } = await zones.createZone('Cellar')
  const isKnown = () => zones.zones.some((zone) => zone.id === id)
  await apiSend('DELETE', `/audio-zones/${id}`)
  // Deleting it as well is not an error.
  await zones.deleteZone(id)
  await vi.waitFor(() => expect(isKnown()).toBe(false))

  hub.faults.fail('POST /audio-zones/garden/pause', 404, { error: 'Zone not found' })
  // The event about the deleted zone may still cause a request, too.
  hub.faults.fail('GET /audio-zones', 200, [], 2)
  // The 404 makes the store read the list again in the background, but the caller still gets the
  // error.
  await expect(zones.pause('garden')).rejects.toThrow('Zone not found')
  await vi.waitFor(() => expect(zones.zones).toEqual([]))
  // If only one of the two prepared empty answers was used, this call takes the other, so that it
  // doesn't reach the next test.
  await zones.initialize()
})

test('an event with few fields, or a failed request, doesn’t delete known data', async () => {
  await zones.initialize()
  const { emit } = hub.hub
  const zoneBefore = zones.zones[0]!
  // There is no `queue` here, which means that the queue hasn't changed. A `queue` of null means
  // that it is empty.
  const smallState = { zoneId: 'downstairs', state: 'PAUSED', positionMs: 7000 }
  emit('audio:zone:state', smallState)
  await vi.waitFor(() => expect(state('downstairs')).toMatchObject(smallState))
  expect(state('downstairs')?.queue).toEqual(zoneBefore.playback?.queue)
  // Without a queue in the event, the zone's entry in the list keeps its earlier `playback`, and
  // only the state map gets the new position.
  expect(zones.zones[0]).toEqual(zoneBefore)

  const queue = { items: [], currentIndex: 0, shuffleEnabled: true, repeatMode: 'all' }
  // Sent before the event for the known zone, so it has had its turn by the time the other one
  // shows an effect.
  emit('audio:zone:queue', { zoneId: 'unknown', queue })
  emit('audio:zone:queue', { zoneId: 'downstairs', queue })
  await vi.waitFor(() => expect(state('downstairs')).toEqual({ ...smallState, queue }))
  expect(state('unknown')).toBeUndefined()
  emit('audio:zone:state', { ...smallState, queue: null })
  // Null replaces the queue, both in the state map and in the zone's own `playback`.
  await vi.waitFor(() => expect(state('downstairs')?.queue).toBeNull())
  expect(zones.zones[0]!.playback?.queue).toBeNull()

  hub.faults.fail('GET /audio-zones/downstairs/state', 500)
  // `refreshZoneState` doesn't reject after a failure. The position of 7000 from the last event
  // stays.
  await zones.refreshZoneState('downstairs')
  expect(state('downstairs')?.positionMs).toBe(7000)
  hub.faults.fail('GET /audio-zones', 500, { error: 'Not now' })
  await zones.initialize()
  // `error` holds the hub's own text, and the two zones remain.
  expect([zones.error, zones.zones.length]).toEqual(['Not now', 2])
})

test('a list that was requested before a change doesn’t undo it', async () => {
  await zones.initialize()
  const member = { panelId: 'hall-panel', memberName: 'Hall Panel' }
  const { id } = await zones.addMember('garden', member)
  // The prepared answer is the list at this moment: Garden still has the new member, and Cellar
  // doesn't exist yet.
  hub.faults.fail('GET /audio-zones', 200, zones.zones)
  const respond = hub.faults.hold('GET /audio-zones')
  // Not awaited, so the changes below are made while this request is pending.
  const reading = zones.initialize()

  const cellar = await zones.createZone('Cellar')
  zones.setActiveZone(cellar.id)
  await zones.removeMember('garden', id)
  const paused = {
    ...state('downstairs')!,
    zoneId: 'downstairs',
    state: 'PAUSED',
    positionMs: 9000,
  }
  hub.hub.emit('audio:zone:state', paused)
  await vi.waitFor(() => expect(state('downstairs')?.positionMs).toBe(9000))

  respond()
  await reading
  // Cellar is missing from the old answer, yet it must still be in the list and selected.
  expect(zones.activeZone?.name).toBe('Cellar')
  const garden = zones.zones.find((zone) => zone.id === 'garden')!
  expect(garden.members.some((one) => one.id === id)).toBe(false)
  // The event came after the list was requested, so its position of 9000 wins over a playback
  // state in the old answer.
  expect(state('downstairs')).toEqual(paused)
})
