// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { effectScope, ref, unref, watch, type Ref } from 'vue'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { groupByRooms, indexRecords } from '@/devices/list/grouping'
import { groupRoomsByArea } from '@/rooms/sections'
import { useToastStore } from '@/shell/useToastStore'
import { startHub, type RunningHub } from '../../../hub/server'
import { useDeviceControl } from './useDeviceControl'
import { useDeviceLiveValues } from './useDeviceLiveValues'
import { useEntitiesStore } from './useEntitiesStore'
import { useSetpoint } from './useSetpoint'

/*
 * Tests the store, device control and live values with real requests to a demonstration hub, and
 * its real events.
 */

let hub: RunningHub
/**
 * All tests share this store and the hub, so each one starts with the home as the previous test
 * left it.
 */
let store: ReturnType<typeof useEntitiesStore>

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  hub = await startHub({ simulateActivity: false })
  // The Node environment has neither `window` nor `location`, so both are provided before the
  // app's code starts to talk to the hub.
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('location', new URL(hub.url))
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  setActiveHub('localhost', hub.port)
  expect(await useAuthStore().login('anna@home.example', 'sunflower')).toBe(true)
  // The sign-in alone opens the socket. Waiting for it here keeps the first test's count right,
  // because a connection that follows the first response loads the devices again.
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(true))
  store = useEntitiesStore()
  // The two calls overlap on purpose: the first test expects that they share one `GET /devices`.
  await Promise.all([store.initialize(), store.initialize()])
})
// A fault that a test didn't use up would otherwise hit the requests of the next one.
afterEach(() => hub.faults.clear())
afterAll(() => hub.stop())

/**
 * Reads a value from the store. Widgets read theirs from `useDeviceLiveValues`, so several tests
 * compare the two.
 */
const valueOf = (deviceId: string, key: string) =>
  store.getDevice(deviceId)?.deviceValues?.find(({ valueKey }) => valueKey === key)?.currentValue

/** Creates live values as a widget does. `close` ends them, like unmounting the widget. */
function view(deviceId: string | Ref<string>) {
  // The scope stands in for a component: stopping it runs the same cleanup as unmounting, which
  // ends the subscription.
  const scope = effectScope()
  const { currentValues } = scope.run(() =>
    useDeviceLiveValues(deviceId, () => store.getDevice(unref(deviceId))?.deviceValues),
  )!
  return { currentValues, close: () => scope.stop() }
}

async function reconnect() {
  const socket = useSocketStore()
  socket.disconnect()
  socket.connect(useAuthStore().token!)
  await vi.waitFor(() => expect(socket.connected).toBe(true))
  // Being connected isn't enough, because the hub must also have handled the renewed subscriptions
  // before an event to a device's room can arrive.
  await waitForHub()
}

const rooms = () => hub.hub.io.sockets.adapter.rooms
let markCount = 0

/** Waits until the hub has processed all that was sent to it before. */
async function waitForHub() {
  // Each mark needs a new name, since the room of an earlier mark already exists and would end the
  // wait at once. The hub receives messages of one socket in order, so when this room exists, the
  // earlier subscriptions have been handled.
  const mark = `mark-${++markCount}`
  useSocketStore().subscribe('device', mark)
  await vi.waitFor(() => expect(rooms().has(`device:${mark}`)).toBe(true))
}

test('the home is loaded once, even if several components need it', () => {
  expect(store.devices.length).toBeGreaterThan(40)
  expect(hub.journal.of('GET /devices')).toHaveLength(1)
})

test('a shown value changes when the hub reports it, not before', async () => {
  const lamp = view('worktop')
  const before = lamp.currentValues.get('on_off')
  // With the events held back, the hub accepts the command but doesn't report the change, which
  // separates the response from the report.
  const release = hub.faults.holdValueEvents()
  const { setProperty, controlling } = useDeviceControl()
  const request = setProperty(store.getDevice('worktop')!, 'onOff', !before)
  expect(controlling.value).toBe(true)
  expect(await request).toBe(true)
  expect(controlling.value).toBe(false)
  await waitForHub()
  // This event goes straight to the device's room and isn't held back. Once the mark is shown, an
  // earlier event would have been shown too, so an unchanged `on_off` means that the response
  // alone changed nothing.
  hub.hub.emitTo('device:worktop', 'value_changed', {
    deviceId: 'worktop',
    valueKey: 'mark',
    value: 1,
  })
  await vi.waitFor(() => expect(lamp.currentValues.get('mark')).toBe(1))
  expect([lamp.currentValues.get('on_off'), valueOf('worktop', 'on_off')]).toEqual([before, before])
  release()
  await vi.waitFor(() => expect(lamp.currentValues.get('on_off')).toBe(!before))
  await vi.waitFor(() => expect(valueOf('worktop', 'on_off')).toBe(!before))
  lamp.close()
})

test('setting a property finds its value, and a toast shows the hub’s reason for a refusal', async () => {
  const { setProperty } = useDeviceControl()
  const toasts = useToastStore()
  hub.journal.clear()
  // The path has one segment before `devices`. Split at the slashes, it gives an empty part, that
  // segment, `devices`, the ID, `values` and then the key, at index 5.
  const sentCommands = () => hub.journal.entries.map(({ path, body }) => [path.split('/')[5], body])
  // One property stands for two values here: true goes to `move_down` and false to `move_up`, and
  // each command carries the boolean that was passed in.
  await setProperty(store.getDevice('garage-door')!, 'upDown', true)
  await setProperty(store.getDevice('garage-door')!, 'upDown', false)
  expect(sentCommands()).toEqual([
    ['move_down', { value: true }],
    ['move_up', { value: false }],
  ])

  hub.faults.fail('POST /devices/worktop/values/on_off/control', 500, { error: 'Device offline' })
  expect(await setProperty(store.getDevice('worktop')!, 'onOff', true)).toBe(false)
  expect(toasts.toasts.at(-1)?.message).toBe('Failed to set onOff: Device offline')

  hub.journal.clear()
  const before = toasts.toasts.length
  // A drag on a control without a value would fail at every step. Three failures give a single
  // toast, and no request reaches the hub.
  for (const position of [5, 10, 15]) {
    expect(await setProperty(store.getDevice('worktop')!, 'position', position)).toBe(false)
  }
  expect(toasts.toasts.slice(before).map(({ message }) => message)).toEqual([
    'Cannot control position: Value not found on this device',
  ])
  expect(sentCommands()).toEqual([])
})

test('components that show the same device share one subscription, also after a reconnect', async () => {
  // Sends to the room of one device, so the value arrives only while somebody is subscribed to
  // that device.
  const emitToRoom = (id: string, value: number) =>
    hub.hub.emitTo(`device:${id}`, 'value_changed', { deviceId: id, valueKey: 'mark', value })
  const id = ref('fridge')
  const tile = view(id)
  const dialog = view('fridge')
  await waitForHub()
  // Closing one of two views must not end the subscription that the other still uses. The wait
  // gives the hub time to handle a wrong unsubscription before the value is sent.
  dialog.close()
  await waitForHub()
  emitToRoom('fridge', 1)
  await vi.waitFor(() => expect(tile.currentValues.get('mark')).toBe(1))

  await reconnect()
  emitToRoom('fridge', 2)
  await vi.waitFor(() => expect(tile.currentValues.get('mark')).toBe(2))

  // The change of device takes effect without waiting: the old device's mark is gone at once, and
  // the temperature comes from the store before the hub has sent anything for the freezer.
  id.value = 'freezer'
  expect(tile.currentValues.has('mark')).toBe(false)
  expect(tile.currentValues.get('temperature')).toBe(valueOf('freezer', 'temperature'))
  await waitForHub()
  emitToRoom('fridge', 3)
  emitToRoom('freezer', 4)
  await vi.waitFor(() => expect(tile.currentValues.get('mark')).toBe(4))

  tile.close()
  // The subscription ends with the last view of the device.
  await vi.waitFor(() => expect(rooms().has('device:freezer')).toBe(false))
})

test('the values of a drag are sent in order, and the last one stays', async () => {
  const { setProperty } = useDeviceControl()
  const lamp = store.getDevice('bookshelf')!
  const scope = effectScope()
  const brightness = scope.run(() =>
    useSetpoint({
      reading: () => valueOf('bookshelf', 'brightness') as number,
      send: (value) => setProperty(lamp, 'brightness', value),
    }),
  )!
  hub.journal.clear()
  hub.faults.delay('POST /devices/bookshelf/values/brightness/control', 60)
  // The loop doesn't pause, so 10 is still being sent when the other places arrive. Each replaces
  // the one that waits, so 20 and 30 are never sent and 40 follows 10.
  for (const place of [10, 20, 30, 40]) brightness.value = place
  expect(brightness.value).toBe(40)
  const shownValues: number[] = []
  // Watching starts when 40 is already shown. If the hub's report of 10 made the slider jump back,
  // the jump would be recorded here.
  scope.run(() => watch(brightness, (value) => shownValues.push(value)))
  await vi.waitFor(() => expect(valueOf('bookshelf', 'brightness')).toBe(40))
  expect(hub.journal.entries.map(({ body }) => body)).toEqual([{ value: 10 }, { value: 40 }])
  expect(shownValues).toEqual([])

  const before = brightness.value
  // After a refused command the slider returns to the reading instead of staying at 90.
  hub.faults.fail('POST /devices/bookshelf/values/brightness/control', 503)
  brightness.value = 90
  await vi.waitFor(() => expect(brightness.value).toBe(before))
  scope.stop()
})

test('changes that arrive while the home is loading are not lost', async () => {
  // Holding back the rooms keeps the refresh unfinished, while the devices have already been
  // requested. The changes below must show at once and also survive the lists that the refresh
  // stores at the end.
  const release = hub.faults.hold('GET /rooms')
  const reading = store.refresh()
  await vi.waitFor(() => expect(hub.journal.of('GET /devices').length).toBeGreaterThan(0))
  hub.home.setValue('fridge', 'temperature', 3.3)
  hub.hub.emit('scene:created', { id: 'late', sceneName: 'Late supper' })
  hub.hub.emit('device:deleted', { id: 'vacuum' })
  await vi.waitFor(() => expect(valueOf('fridge', 'temperature')).toBe(3.3))
  await vi.waitFor(() => expect(store.getDevice('vacuum')).toBeUndefined())
  expect(store.loading).toBe(true)
  release()
  await reading
  expect(valueOf('fridge', 'temperature')).toBe(3.3)
  expect(store.getScene('late')?.sceneName).toBe('Late supper')
  expect(store.getDevice('vacuum')).toBeUndefined()
})

test('lists are read as different hubs send them, with broken records and devices in an object', async () => {
  // The records without an ID are dropped, but a name that is null or absent is accepted. Area `b`
  // lies in `a`, so room `d` of `b` appears in the section of `a`.
  const nameless = [{ id: 'a' }, { id: 'b', areaName: null, parentAreaId: 'a' }]
  // With status 200, `fail` doesn't cause an error but replaces the content of the response.
  hub.faults.fail('GET /areas', 200, [{}, null, { areaName: 'Nowhere' }, ...nameless])
  hub.faults.fail('GET /rooms', 200, [{}, { id: 'c' }, { id: 'd', roomName: null, areaId: 'b' }])
  await store.refresh()
  hub.hub.emit('area:created', {})
  // This valid area follows the broken one. When it has arrived, the broken event has been
  // processed as well.
  hub.hub.emit('area:created', { id: 'last' })
  await vi.waitFor(() => expect(store.getArea('last')).toBeDefined())
  expect(store.areas.map(({ id }) => id)).toEqual(['a', 'b', 'last'])

  const { sections } = groupRoomsByArea(store.rooms, store.areas)
  expect(sections.map(({ rooms }) => rooms.map(({ id }) => id))).toEqual([['d'], []])
  const groups = groupByRooms([], indexRecords(store.rooms, store.areas), { empty: true })
  expect(groups.flatMap(({ rooms }) => rooms.map(({ room }) => room.id)).sort()).toEqual(['c', 'd'])
  hub.faults.fail('GET /devices', 200, { devices: [{ id: 'only' }] })
  await store.refresh()
  expect(store.devices.map(({ id }) => id)).toEqual(['only'])
  // Loads the hub's own lists again, because later tests need devices such as `worktop`.
  await store.refresh()
})

test('a device that is reported twice is listed once', async () => {
  const countById = (id: string) => store.devices.filter((device) => device.id === id).length
  // `last` is sent at the end and shows that the earlier events have been processed. `worktop` is
  // already listed, and a report without values must not empty the values it has.
  for (const id of ['twice', 'twice', 'worktop', 'last']) hub.hub.emit('device:created', { id })
  await vi.waitFor(() => expect(countById('last')).toBe(1))
  expect([countById('twice'), countById('worktop')]).toEqual([1, 1])
  expect(store.getDevice('worktop')!.deviceValues).not.toEqual([])
})

test('after a reconnect the devices are loaded, and the whole home if its data is old', async () => {
  const countReloads = async () => {
    hub.journal.clear()
    await reconnect()
    await vi.waitFor(() => expect(hub.journal.of('GET /devices')).toHaveLength(1))
    // The whole home is loaded in several requests, so they are counted after loading has ended.
    await vi.waitFor(() => expect(store.loading).toBe(false))
    return ['devices', 'rooms', 'areas', 'scenes', 'integrations'].map(
      (list) => hub.journal.of(`GET /${list}`).length,
    )
  }
  // The limit is 30 seconds: data that is 10 seconds old needs just the devices again, and at 31
  // seconds all five lists are loaded.
  store.lastUpdated = Date.now() - 10_000
  expect(await countReloads()).toEqual([1, 0, 0, 0, 0])
  store.lastUpdated = Date.now() - 31_000
  expect(await countReloads()).toEqual([1, 1, 1, 1, 1])

  // Rooms aren't reloaded after a short interruption, but as soon as the data is 30 seconds old.
  store.lastUpdated = Date.now() - 29_000
  hub.journal.clear()
  await reconnect()
  await vi.waitFor(() => expect(hub.journal.of('GET /rooms')).toHaveLength(1))
})

test('values that change between the first response and the first connection are loaded', async () => {
  const socket = useSocketStore()
  const auth = useAuthStore()
  auth.logout()
  expect(await auth.login('anna@home.example', 'sunflower')).toBe(true)
  // The sign-in opens the socket by itself, so it is closed before the home is loaded. The light
  // then changes while no event can reach the app, and only a request after the connection can
  // bring the new value.
  socket.disconnect()
  await store.initialize()
  const light = view('hall-light')
  expect(light.currentValues.get('on_off')).toBe(false)
  hub.home.setValue('hall-light', 'on_off', true)
  socket.connect(auth.token!)
  await vi.waitFor(() => expect(light.currentValues.get('on_off')).toBe(true))
  expect(valueOf('hall-light', 'on_off')).toBe(true)
  light.close()
})

test('a device whose values the hub leaves out keeps the known ones, and gets new ones when it is shown', async () => {
  const isUnlocked = () => valueOf('front-door', 'unlock')
  hub.faults.omit('device:updated', 'values')
  const frontDoor = hub.home.devices.find(({ id }) => id === 'front-door')
  // The update has a new name but no values, so the name must change while the known state of the
  // lock remains.
  hub.hub.emit('device:updated', { ...frontDoor, deviceName: 'Oak Door' })
  await vi.waitFor(() => expect(store.getDevice('front-door')?.deviceName).toBe('Oak Door'))
  expect(isUnlocked()).toBe(false)

  hub.faults.omit('GET /devices', 'values')
  // Signing out empties the store. The list now comes without values and nothing is known from
  // before, so the state is undefined until a view asks for this device alone.
  useAuthStore().logout()
  expect(await useAuthStore().login('anna@home.example', 'sunflower')).toBe(true)
  await store.initialize()
  expect(isUnlocked()).toBeUndefined()
  // The hub isn't ready for the first requests.
  hub.faults.fail('GET /devices/front-door', 503, undefined, 4)
  // Only the timeouts are faked, so the pauses between the four refused requests pass quickly
  // while the requests themselves still reach the hub.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const tile = view('front-door')
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(2000)
    expect(isUnlocked()).toBe(false)
  })
  vi.useRealTimers()
  expect(tile.currentValues.get('unlock')).toBe(false)

  hub.journal.clear()
  // The view is still open, so a list without values makes the app request this device again. When
  // that fails, the known state must stay.
  hub.faults.fail('GET /devices/front-door', 500)
  await store.refresh()
  await vi.waitFor(() => expect(hub.journal.of('GET /devices/front-door')).toHaveLength(1))
  expect(isUnlocked()).toBe(false)

  useSocketStore().disconnect()
  // The lock changes while the socket is closed. As the list still leaves out the values, the new
  // state has to come from a request for the single device.
  hub.home.setValue('front-door', 'unlock', true)
  await reconnect()
  await vi.waitFor(() => expect(tile.currentValues.get('unlock')).toBe(true))
  tile.close()
})

test('a late response for a single device keeps the values that the device has reported meanwhile', async () => {
  hub.faults.omit('GET /devices', 'values')
  await store.refresh()
  const fridge = hub.home.devices.find(({ id }) => id === 'fridge')!
  // The response is put together before the temperature changes. The mark occurs nowhere else, so
  // seeing it later proves that the response was applied.
  const response = { values: [...fridge.values, { valueKey: 'mark', currentValue: 1 }] }
  hub.faults.fail('GET /devices/fridge', 200, response)
  // Holding back the response lets the event with 7.7 arrive first. The response may then add
  // values but not replace the reported one.
  const answer = hub.faults.hold('GET /devices/fridge')
  const tile = view('fridge')
  hub.home.setValue('fridge', 'temperature', 7.7)
  await vi.waitFor(() => expect(tile.currentValues.get('temperature')).toBe(7.7))
  answer()
  await vi.waitFor(() => expect(tile.currentValues.get('mark')).toBe(1))
  expect(tile.currentValues.get('temperature')).toBe(7.7)
  expect(valueOf('fridge', 'temperature')).toBe(7.7)
  tile.close()
})

test('after a sign-out nothing of the home is left for the next user', async () => {
  // The delay keeps the refresh running during the sign-out. It must end without an error, and
  // what it has read must not be stored.
  hub.faults.delay('GET /areas', 100)
  const reading = store.refresh()
  useAuthStore().logout()
  expect(store.devices).toEqual([])
  await reading
  expect([store.loaded, store.devices, store.loading]).toEqual([false, [], false])

  expect(await useAuthStore().login('anna@home.example', 'sunflower')).toBe(true)
  // A page instead of data can arrive with status 200, for example while a server starts. It must
  // count as a failure, and the next call must be able to load the home again.
  hub.faults.fail('GET /devices', 200, '<!doctype html><p>Starting</p>')
  await expect(store.initialize()).rejects.toThrow('HTML')
  expect([store.error, store.devices]).toEqual(['Failed to load entities', []])
  await store.initialize()
  expect([store.error, store.getRoom('kitchen')?.roomName]).toEqual([null, 'Kitchen'])
  // The events must also work after the second sign-in, not just the requests.
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(true))
  hub.home.setValue('fridge', 'temperature', 5.5)
  await vi.waitFor(() => expect(valueOf('fridge', 'temperature')).toBe(5.5))
})
