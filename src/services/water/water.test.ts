// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { normalizeIrrigationZone, useIrrigationStore } from './useIrrigationStore'
import { normalizePoolZone, usePoolStore } from './usePoolStore'

/**
 * Both stores are created once for the whole file, so a test may find what an earlier one left
 * behind. Tests that need zones therefore fetch them first.
 */
let irrigation: ReturnType<typeof useIrrigationStore>
let pool: ReturnType<typeof usePoolStore>

runHub()
beforeAll(() => {
  irrigation = useIrrigationStore()
  pool = usePoolStore()
})
beforeEach(() => signIn())

/**
 * An event takes a while to reach the store, so its effects have to be awaited with vi.waitFor.
 */
const emitEvent = (event: string, payload: object = {}) => hub.hub.emit(event, payload)
/**
 * Looks the zone up on each call, as a report or a request may have put a new object in its place.
 */
const lawn = () => irrigation.zones.find(({ id }) => id === 'lawn')!

test('a zone from the hub loses unknown fields, and missing ones get their defaults', () => {
  // `zone_name` isn't a known field, so the name becomes empty rather than "Old". The null among
  // the water sources is removed, while the entry next to it stays.
  const hubZone = { id: 'a', zone_name: 'Old', waterSources: [{ id: 's' }, null], extra: 1 }
  expect(normalizeIrrigationZone(hubZone)).toEqual({
    id: 'a',
    zoneName: '',
    icon: 'sprinkler',
    mode: 'OFF',
    enabled: true,
    sortOrder: 0,
    config: null,
    sensors: [],
    outputs: [],
    waterSources: [{ id: 's' }],
    schedules: [],
    runtime: null,
  })
  expect(normalizePoolZone(hubZone)).toMatchObject({ icon: 'pool' })
  expect(normalizePoolZone(hubZone)).not.toHaveProperty('waterSources')
})

test('a zone is shown as running only when the hub reports it, and stops by itself or by a command', async () => {
  await irrigation.fetchZones()
  // With the hub's reports held back, the request is answered first. Otherwise the report could
  // arrive before the next check, which expects that the zone isn't shown as running yet.
  const release = hub.faults.holdValueEvents()
  await irrigation.startZone('lawn', 600)
  expect(lawn().runtime?.running).toBe(false)
  release()
  await vi.waitFor(() => expect(lawn().runtime?.running).toBe(true))
  expect(Date.parse(lawn().runtime!.startedAt!)).toBeGreaterThan(0)
  // The run has to reach the device in the hub too, not just the state of the zone.
  const sprinklers = hub.home.devices.find(({ id }) => id === 'lawn-sprinklers')!
  expect(sprinklers.values[0]!.currentValue).toBe(true)

  await irrigation.stopZone('lawn')
  await vi.waitFor(() => expect(lawn().runtime).toMatchObject({ running: false, startedAt: null }))
  // This run is so short that it ends without a command. The log has the newest entry first, so
  // the stop comes before the start. Until then the start is still on top, the check fails, and
  // waitFor fetches the log again.
  await irrigation.startZone('lawn', 1)
  await vi.waitFor(async () => {
    const log = await irrigation.fetchLog('lawn', 2)
    expect(log.map(({ eventType }) => eventType)).toEqual(['ZONE_STOPPED', 'ZONE_STARTED'])
  })
})

test('an event replaces a zone’s whole runtime state, but doesn’t create one', async () => {
  const zoneWithoutRuntime = { id: 'silent', mode: 'OFF', runtime: null }
  const leakingZone = { id: 7, mode: 'OFF', runtime: { mode: 'OFF', leakDetected: true } }
  // With status 200 this isn't an error: the hub answers with these three rows instead of its own
  // zones. The row without an id must not end up in the store.
  hub.faults.fail(
    'GET /irrigation/zones',
    200,
    [zoneWithoutRuntime, leakingZone, { name: 'no id' }],
    99,
  )
  await irrigation.fetchZones()
  expect(irrigation.leakDetected).toBe(true)
  // The store has no zone called `gone`, and the event must not add one. `silent` has no runtime,
  // and 7 checks that a numeric id finds its zone.
  for (const zoneId of ['gone', 'silent', 7]) {
    emitEvent('irrigation:zone_updated', { zoneId, mode: 'AUTO', running: true })
  }
  // The event for this zone is sent last, so the checks below count on the other two having been
  // handled as well.
  await vi.waitFor(() => expect(irrigation.zones[1]?.mode).toBe('AUTO'))
  // leakDetected has disappeared from the second runtime, which shows that the event's state isn't
  // merged into the old one.
  expect(irrigation.zones.map(({ runtime }) => runtime)).toEqual([
    null,
    { mode: 'AUTO', running: true },
  ])
  // Even without a runtime, the zone takes over the new mode as its own.
  expect(irrigation.zones[0]?.mode).toBe('AUTO')
  // Only the event `leak_cleared` ends the alarm.
  expect(irrigation.leakDetected).toBe(true)
  emitEvent('irrigation:leak_cleared')
  await vi.waitFor(() => expect(irrigation.leakDetected).toBe(false))
})

test('an event during a request is newer than its response', async () => {
  await pool.fetchZones()
  // The delay keeps the request open while the alert arrives. If the response simply replaced the
  // state, the alert could get lost.
  hub.faults.delay('GET /pool/zones', 300)
  const reading = pool.fetchZones()
  emitEvent('pool:chemical_alert')
  await vi.waitFor(() => expect(pool.chemicalAlert).toBe(true))
  await reading
  expect(pool.chemicalAlert).toBe(true)
  // The event names no zone, so the alert applies to the runtime of every zone.
  expect(pool.zones.every(({ runtime }) => runtime?.chemicalAlert)).toBe(true)
  expect(pool.temperatureAlert).toBe(false)
  emitEvent('pool:chemical_cleared')
  await vi.waitFor(() => expect(pool.chemicalAlert).toBe(false))
})

test('after a failed request the zones stay, and a reconnect loads them again', async () => {
  await irrigation.fetchZones()
  // fetchZones doesn't reject when the hub fails. It puts the message in `error`, ends `loading`
  // and keeps the three zones from the request before.
  hub.faults.fail('GET /irrigation/zones', 500, { error: 'The hub is busy' })
  await irrigation.fetchZones()
  expect(irrigation).toMatchObject({ error: 'The hub is busy', loading: false })
  expect(irrigation.zones).toHaveLength(3)
  // Nothing here asks for the zones again. The store does so itself when the connection is back,
  // and the success clears the error.
  hub.dropSockets()
  await vi.waitFor(() => expect(irrigation.error).toBeNull())
  useAuthStore().logout()
  expect(irrigation.zones).toEqual([])
})

test('devices and schedules can be added to a zone, changed and removed', async () => {
  await irrigation.fetchZones()
  const { id } = await irrigation.createZone({ zoneName: 'Pots', icon: 'yard', mode: 'OFF' })
  // The hub chooses the id, so the new zone can only be found by what createZone returns.
  const pots = () => irrigation.zones.find((zone) => zone.id === id)!

  const sensor = await irrigation.addSensor(id, 'lawn-soil', 'SOIL_MOISTURE')
  const output = await irrigation.addOutput(id, 'bed-drip', 'VALVE')
  const source = await irrigation.addWaterSource(id, 'rain-barrel', 'WATER_TANK')
  const plan = { scheduleName: 'Noon', cronExpression: '0 12 * * *', durationSeconds: 60 }
  const schedule = await irrigation.createSchedule(id, { ...plan, enabled: true })
  expect(pots()).toMatchObject({
    sensors: [{ device: { deviceName: 'Lawn Soil' } }],
    outputs: [{ outputRole: 'VALVE' }],
    waterSources: [{ sourceType: 'WATER_TANK' }],
    schedules: [plan],
  })
  // This answer has just the changed field, not even an id. The store has to merge it into the
  // schedule that it holds, or the time and the duration would be lost.
  hub.faults.fail(`PUT /irrigation/schedules/${schedule.id}`, 200, { scheduleName: 'Evening' })
  await irrigation.updateSchedule(schedule.id, id, { scheduleName: 'Evening' })
  expect(pots().schedules[0]).toMatchObject({ ...plan, scheduleName: 'Evening' })
  // The hub rejects a role that it doesn't know, and its message names the field at fault.
  await expect(irrigation.addSensor(id, 'lawn-soil', 'NOSE')).rejects.toThrow('sensorRole')

  await irrigation.deleteSensor(sensor.id, id)
  await irrigation.deleteOutput(output.id, id)
  await irrigation.deleteWaterSource(source.id, id)
  await irrigation.deleteSchedule(schedule.id, id)
  expect(pots()).toMatchObject({ sensors: [], outputs: [], waterSources: [], schedules: [] })

  // No zone lists a shared source, so the hub's journal has to prove that the request went to
  // `global`. Deleting it must also work without a zone.
  const shared = await irrigation.addWaterSource('', 'water-meter', 'WATER_METER')
  await irrigation.deleteWaterSource(shared.id)
  expect(hub.journal.of('POST /irrigation/zones/global/water-sources')).toHaveLength(1)
  await irrigation.deleteZone(id)
  expect(pots()).toBeUndefined()
})

test('a pause lasts until the user chooses a mode, and is in the log', async () => {
  await pool.fetchZones()
  const main = () => pool.zones.find(({ id }) => id === 'main-pool')!
  await pool.setMaintenance('main-pool', 4)
  await vi.waitFor(() => expect(main().mode).toBe('MAINTENANCE'))
  // Allows six minutes less than the four hours, for the time that has passed since the command.
  expect(Date.parse(main().runtime!.maintenanceUntil!) - Date.now()).toBeGreaterThan(
    3.9 * 3_600_000,
  )
  // The hub itself refuses to start a zone in maintenance, whatever the pages allow.
  await expect(pool.startZone('main-pool', 60)).rejects.toThrow("can't run now")
  await pool.updateZone('main-pool', { mode: 'AUTO' })
  // There is no waitFor here: the end time has to be gone as soon as updateZone is done.
  expect(main().runtime?.maintenanceUntil).toBeNull()
  const log = await pool.fetchLog('main-pool', 2)
  expect(log.map(({ eventType }) => eventType)).toEqual([
    'MAINTENANCE_ENDED',
    'MAINTENANCE_STARTED',
  ])
  // fetchLog returns the entries and also keeps them in the store under the zone's id.
  expect(pool.logs['main-pool']).toEqual(log)
})

// Starting a zone and setting it up are separate rights: the account in the second and third rows
// has the first but not the second.
test.each([
  ['jonas', 'start', false],
  ['ana-maria', 'start', true],
  ['ana-maria', 'set up', false],
  ['tomaz', 'set up', true],
])('%s is allowed to %s a zone: %s', async (person, action, isAllowed) => {
  // beforeEach has already signed in, so that session has to end before another person's can
  // begin.
  useAuthStore().logout()
  await signIn(`${person}@home.example`)
  await irrigation.fetchZones()
  // A permitted start is followed by a stop, so the zone doesn't keep running after the test. If
  // the start is refused, the stop is never sent.
  const request =
    action === 'start'
      ? irrigation.startZone('hedge', 60).then(() => irrigation.stopZone('hedge'))
      : irrigation.updateZone('hedge', { zoneName: 'Hedge' })
  if (isAllowed) await request
  else await expect(request).rejects.toThrow('You are not allowed to do this')
})
