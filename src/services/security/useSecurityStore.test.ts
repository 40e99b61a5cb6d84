// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import type { SecurityZone } from './types'
import { useSecurityStore } from './useSecurityStore'
import { liveMode } from './zoneState'

runHub()

const PIN = '246810'
/**
 * Looks the zone up on each call, because the store replaces the zone object when it changes. A
 * reference kept from before an event would go on showing the old state.
 */
const houseZone = () => useSecurityStore().zones.find(({ id }) => id === 'house')!
const shownMode = () => liveMode(houseZone())

async function openStore() {
  await signIn()
  const store = useSecurityStore()
  await store.fetchZones()
  // The tests go on to emit hub events, so wait until the store reports itself as current, not
  // only until the list has loaded.
  await vi.waitFor(() => expect(store.isCurrent).toBe(true))
  return store
}

test('a zone is shown as armed only when the hub reports it, and an open door raises the alarm', async () => {
  const store = await openStore()
  // With a delay of 60 seconds the zone stays pending long enough for the test to see
  // `pendingMode` set while the mode itself is still `DISARMED`.
  hub.home.securityZones[0]!.exitDelaySeconds = 60
  await expect(store.armZone('house', 'ARMED_AWAY', '000000')).rejects.toThrow('Wrong PIN')
  await store.armZone('house', 'ARMED_AWAY', PIN)
  await vi.waitFor(() => expect(houseZone().runtime!.pendingMode).toBe('ARMED_AWAY'))
  expect(shownMode()).toBe('DISARMED')
  hub.home.securityZones[0]!.exitDelaySeconds = 0
  await vi.waitFor(() => expect(shownMode()).toBe('ARMED_AWAY'))

  // Both are opened, but the log below has a single `ALARM_TRIGGERED` entry, and it names the
  // terrace door.
  hub.home.setValue('nursery-window', 'state', true)
  hub.home.setValue('terrace-door', 'state', true)
  await vi.waitFor(() => expect([...store.activeAlarmZoneIds]).toEqual(['house']))
  await store.disarmZone('house', PIN)
  await vi.waitFor(() => expect(store.activeAlarmZoneIds.size).toBe(0))
  const log = await store.fetchAlarmLog('house', 4)
  // The newest entry comes first, so the arming, which happened before the other three, is the
  // last of the four.
  expect(log.map(({ eventType, sensor }) => [eventType, sensor?.device?.deviceName])).toEqual([
    ['ALARM_CLEARED', undefined],
    ['DISARMED', undefined],
    ['ALARM_TRIGGERED', 'Terrace Door'],
    ['ARMED', undefined],
  ])
})

test('a late response doesn’t overwrite a newer event', async () => {
  const store = await openStore()
  // A deep copy from before the events, to be used below as the outdated answer.
  const oldZones = structuredClone(hub.home.securityZones)
  // Only emits the event. The zones stored in the hub stay as they are, so a mode that is shown
  // from here on can't have come from the delayed answers.
  const report = (alarmActive: boolean, mode = 'ARMED_NIGHT') => {
    const state = { mode, pendingMode: null, alarmActive, alarmTriggeredAt: null }
    hub.hub.emit('security:zone_updated', { zoneId: 'house', ...state })
  }
  // With status 200, `fail` supplies a prepared answer instead of an error.
  hub.faults.fail('GET /security/zones', 200, oldZones)
  hub.faults.delay('GET /security/zones', 300)
  // Not awaited, so that the event arrives during the 300 ms in which the old list is still on its
  // way.
  const reading = store.fetchZones()
  report(true)
  await vi.waitFor(() => expect(store.activeAlarmZoneIds.size).toBe(1))
  await reading
  expect([shownMode(), [...store.activeAlarmZoneIds]]).toEqual(['ARMED_NIGHT', ['house']])

  // The same race for saving: the answer to the `PUT` holds the old zone and arrives after the
  // event.
  hub.faults.fail('PUT /security/zones/house', 200, oldZones[0]!)
  hub.faults.delay('PUT /security/zones/house', 300)
  const saving = store.updateZone('house', oldZones[0]!)
  report(false, 'ARMED_STAY')
  await saving
  await vi.waitFor(() => expect(shownMode()).toBe('ARMED_STAY'))
  report(false, 'DISARMED')
  await vi.waitFor(() => expect(shownMode()).toBe('DISARMED'))
})

test('a zone that another user has just created appears when its alarm goes off', async () => {
  const store = await openStore()
  // Sent past the store, so the store doesn't know the new zone, just as if another client had
  // created it.
  const { id } = await apiSend<SecurityZone>('POST', '/security/zones', { zoneName: 'Shed' })
  hub.hub.emit('security:alarm_triggered', { zoneId: id })
  await vi.waitFor(() => expect(store.zones.at(-1)!.zoneName).toBe('Shed'))
  // Loading the list rebuilds the set of alarms from the zones. The id must survive that, although
  // the alarm was reported before the zone was in the list.
  expect([...store.activeAlarmZoneIds]).toEqual([id])
  await store.deleteZone(id)
})

test('while the connection is lost the state isn’t current, and after a reconnect the zones are loaded again', async () => {
  const store = await openStore()
  // Refuse new connections before dropping the old ones. In the other order, the client could
  // reconnect at once and the state might never be seen as outdated.
  hub.faults.refuseSockets = true
  hub.dropSockets()
  await vi.waitFor(() => expect(store.isCurrent).toBe(false))
  const zone = hub.home.securityZones[0]!
  const changed = { mode: 'ARMED_AWAY', alarmActive: true } as const
  // Changes the hub's zone without an event. `runtime` has to change as well, because `liveMode`
  // prefers its mode to the zone's own.
  Object.assign(zone, changed, { runtime: { ...zone.runtime, ...changed } })
  expect(shownMode()).toBe('DISARMED')

  hub.faults.refuseSockets = false
  // Connects by hand, so that the test doesn't depend on when the client would try again.
  useSocketStore().socket?.connect()
  await vi.waitFor(() => expect(store.isCurrent).toBe(true))
  expect([shownMode(), store.activeAlarmZoneIds.size]).toEqual(['ARMED_AWAY', 1])
  await store.disarmZone('house', PIN)
  await vi.waitFor(() => expect(shownMode()).toBe('DISARMED'))
})

test('sensors and contacts change only after the hub has confirmed it', async () => {
  const store = await openStore()
  const sensor = await store.addSensor('house', 'kitchen-smoke')
  // No `vi.waitFor` is needed here: the new member is in the list by the time the promise
  // resolves.
  expect(houseZone().sensors.at(-1)!.device!.deviceName).toBe('Kitchen Smoke Detector')
  await expect(store.addSensor('house', 'kitchen-smoke')).rejects.toThrow('part of this zone')
  await store.updateSensor(sensor.id, { bypass: true })
  // The patch contains only `bypass`. That `deviceId` is still there shows that the answer is
  // merged into the sensor.
  expect(houseZone().sensors.at(-1)).toMatchObject({ bypass: true, deviceId: 'kitchen-smoke' })
  await store.deleteSensor(sensor.id, 'house')
  expect(houseZone().sensors.map(({ id }) => id)).not.toContain(sensor.id)

  const { id } = await store.saveContact({
    zoneId: 'house',
    contactType: 'PUSH',
    contactName: 'Jonas',
  })
  // This contact has an id, so it is sent with `PUT` and replaces the stored one. The filter below
  // would find two contacts if it had been appended.
  await store.saveContact({ ...houseZone().emergencyContacts.at(-1)!, enabled: false })
  expect(houseZone().emergencyContacts.filter((contact) => contact.id === id)).toMatchObject([
    { contactName: 'Jonas', enabled: false },
  ])
  await store.deleteContact(id, 'house')
  expect(houseZone().emergencyContacts).toHaveLength(2)
})

test('a zone keeps its sensors and contacts if the response to a change has no lists', async () => {
  const store = await openStore()
  const { sensors, emergencyContacts } = houseZone()
  // The normalizer turns the missing lists into empty ones, so the zone loses its members until
  // `updateZone` has read the list again. That reading isn't awaited, hence the `vi.waitFor`
  // below.
  hub.faults.fail('PUT /security/zones/house', 200, { id: 'house', zoneName: 'House' })
  await store.updateZone('house', houseZone())
  await vi.waitFor(() => expect(houseZone()).toMatchObject({ sensors, emergencyContacts }))
})

test('a contact can be disabled if the hub’s zone ids are numbers', async () => {
  // The contact's zone id is the number 7, while the store's zone has the id "7". If the number
  // were used for the lookup, the saved contact would never reach the list.
  const contact = { id: 'c', zoneId: 7, contactName: 'Jonas', enabled: true } as unknown
  hub.faults.fail('GET /security/zones', 200, [{ id: 7, emergencyContacts: [contact] }])
  hub.faults.fail('PUT /security/contacts/c', 200, { ...(contact as object), enabled: false })
  const store = await openStore()
  const shown = () => store.zones[0]!.emergencyContacts[0]!
  await store.saveContact({ ...shown(), enabled: false })
  expect(shown().enabled).toBe(false)
})

test('guests can’t change zones or another user’s PIN', async () => {
  await signIn('jonas@home.example')
  const store = useSecurityStore()
  await store.fetchZones()
  const errorText = 'You are not allowed'
  const sensor = houseZone().sensors[0]!
  await expect(store.updateSensor(sensor.id, { bypass: true })).rejects.toThrow(errorText)
  await expect(store.deleteZone('house')).rejects.toThrow(errorText)
  await expect(store.setUserSecurityPin('anna', '111111')).rejects.toThrow(errorText)
  // This is the guest's own account, so the refusal has another reason: the hub doesn't accept
  // this PIN as the duress PIN.
  await expect(store.setUserDuressPin('jonas', PIN)).rejects.toThrow('another PIN')
  expect(houseZone().sensors[0]!.bypass).toBe(false)
})
