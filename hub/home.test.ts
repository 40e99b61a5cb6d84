// @vitest-environment node
import { io, type Socket } from 'socket.io-client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startHub, type RunningHub } from './server'

/**
 * Replaced before each test. `signIn` reads it at the time of the call, so it always gets the
 * current hub by default.
 */
let hub: RunningHub
const sockets: Socket[] = []

beforeEach(async () => {
  // A new hub for each test keeps deleted devices and changed values out of the next one.
  // Simulated activity is off because some tests compare exact lists of events.
  hub = await startHub({ simulateActivity: false })
})
afterEach(async () => {
  // `splice(0)` empties the shared list and returns its content, so the next test starts without
  // old sockets. Clients disconnect before their hub stops.
  sockets.splice(0).forEach((socket) => socket.disconnect())
  await hub.stop()
})

/**
 * Logs in and returns a function that sends requests with the token of this user. Several users
 * can therefore act side by side in one test. Pass `at` to talk to a hub other than the current
 * one.
 */
async function signIn(email: string, at = hub) {
  const body = JSON.stringify({ email: `${email}@home.example`, password: 'sunflower' })
  const answer = await fetch(`${at.url}/api/auth/login`, { method: 'POST', body })
  const { accessToken } = (await answer.json()) as { accessToken: string }
  return async (method: string, path: string, data?: unknown) => {
    const headers = { Authorization: `Bearer ${accessToken}` }
    // Without `data` no body is sent, because `fetch` refuses a GET request that has one. The
    // answer is always parsed as JSON, so this helper does not suit routes that send files.
    const response = await fetch(`${at.url}/api${path}`, {
      method,
      headers,
      body: data === undefined ? undefined : JSON.stringify(data),
    })
    return { status: response.status, data: await response.json(), accessToken }
  }
}

test('only this computer can connect, and only pages of this computer can read responses', async () => {
  expect(hub.hub.io.httpServer.address()).toMatchObject({ address: '127.0.0.1' })
  // The third origin begins like a local address but names a different host. It would slip through
  // a check that only compares the beginning.
  const origins = ['http://localhost:5173', 'capacitor://localhost', 'https://localhost.example']
  const answers = origins.map((Origin) => fetch(`${hub.url}/api/info`, { headers: { Origin } }))
  const allowedOrigins = (await Promise.all(answers)).map(({ headers }) =>
    headers.get('Access-Control-Allow-Origin'),
  )
  // An allowed origin is repeated in the header. For the other one the header is missing, which
  // `get` reports as null.
  expect(allowedOrigins).toEqual([...origins.slice(0, 2), null])
})

/** Opens a Socket.IO connection and returns a list that collects the events it receives. */
async function listen(token: string, deviceId?: string) {
  const socket = io(hub.url, { auth: { token }, transports: ['websocket'] })
  sockets.push(socket)
  const receivedEvents: string[] = []
  // Turns each event into one line of text, such as `value_changed worktop.on_off=false`, so that
  // tests can compare order and content at once. The payload must be an object.
  socket.onAny((event: string, { deviceId: id, valueKey, value }) =>
    receivedEvents.push(`${event} ${id}.${valueKey}=${value}`),
  )
  await new Promise<void>((resolve) => socket.on('connect', resolve))
  // Nothing confirms the subscription, so this function can return before the hub has handled it.
  // A test that depends on it must wait for the room.
  if (deviceId) socket.emit('subscribe', { type: 'device', id: deviceId })
  return receivedEvents
}

const control = (deviceId: string, key: string) => `/devices/${deviceId}/values/${key}/control`

test('a changed value is sent to all clients, and once more to those who subscribed to the device', async () => {
  const call = await signIn('jonas')
  const { accessToken } = await call('GET', '/users/me')
  const allEvents = await listen(accessToken)
  const deviceEvents = await listen(accessToken, 'worktop')
  const { rooms } = hub.hub.io.sockets.adapter
  // The room exists once the hub has handled the subscription. A command sent earlier could miss
  // the second client.
  await vi.waitFor(() => expect(rooms.has('device:worktop')).toBe(true))

  // The command is answered while its events are held back. The mark is sent in the meantime and
  // must arrive first, which shows that the value events really waited for `release`.
  const release = hub.faults.holdValueEvents()
  expect((await call('POST', control('worktop', 'on_off'), { value: false })).status).toBe(200)
  hub.hub.emit('mark', { deviceId: 'held', valueKey: 'until', value: 'now' })
  release()
  const expectedEvents = ['mark held.until=now', 'device_value_changed worktop.on_off=false']
  await vi.waitFor(() => {
    expect(allEvents).toEqual(expectedEvents)
    // The subscriber gets both events, the general one first.
    expect(deviceEvents).toEqual([...expectedEvents, 'value_changed worktop.on_off=false'])
  })
})

test('a command with a value that the device does not support is refused', async () => {
  const call = await signIn('anna')
  // Each case lists device, value key, sent value, expected status and expected error. Accepted
  // commands have no error, so theirs stays undefined.
  const cases: [string, string, unknown, number, string?][] = [
    ['living-ceiling', 'brightness', 40, 200],
    ['living-ceiling', 'brightness', 101, 400, 'Brightness must lie between 0 and 100'],
    ['living-ceiling', 'brightness', '40', 400, 'Brightness must be a number'],
    ['living-ceiling', 'on_off', null, 400, 'On/Off must be a boolean'],
    ['floor-lamp', 'color', 'red', 400, 'Colour must be a colour like #ffaa00'],
    ['cooker-hood', 'fan_speed', '2', 200],
    ['cooker-hood', 'fan_speed', 3, 400, 'Speed must be one of Off, Low, High'],
    ['living-air', 'temperature', 25, 400, 'Temperature can only be read'],
    ['summer-fridge', 'on_off', true, 409, 'Summer Kitchen Fridge is disabled'],
    ['living-ceiling', 'nothing', true, 404, 'Value not found'],
  ]
  for (const [device, key, value, status, error] of cases) {
    const response = await call('POST', control(device, key), { value })
    // Key and value are part of the comparison only so that a failure shows which case went wrong.
    expect([key, value, response.status, response.data.error]).toEqual([key, value, status, error])
  }
  // The option was sent as the text '2' but must be stored as the number 2. The refused 3 that
  // followed must not have replaced it.
  const hood = hub.home.devices.find(({ id }) => id === 'cooker-hood')
  expect(hood?.values[0]?.currentValue).toBe(2)
})

test('a cover moves slowly and stays where it is after a stop command', async () => {
  const call = await signIn('anna')
  // Reads the position from the running home each time, so polling sees the movement. It relies on
  // the position being the first value of this device.
  const position = () =>
    hub.home.devices.find(({ id }) => id === 'roof-window')!.values[0]!.currentValue as number
  await call('POST', control('roof-window', 'move_up'), { value: false })
  // Right after the command the position must still be above 50, so the cover has not jumped to
  // its end. The poll then waits until it is below 100.
  expect(position()).toBeGreaterThan(50)
  await expect.poll(position).toBeLessThan(100)
  await call('POST', control('roof-window', 'stop'), { value: true })
  const stoppedPosition = position()
  // Gives a cover that ignored the stop command time to move on, which the last comparison would
  // notice.
  await new Promise((resolve) => setTimeout(resolve, 900))
  expect(position()).toBe(stoppedPosition)
})

test('guests cannot change rooms, devices, scenes and alarms, but administrators can', async () => {
  const guest = await signIn('jonas')
  const admin = await signIn('anna')
  for (const [method, path] of [
    ['PUT', '/devices/worktop'],
    ['DELETE', '/devices/worktop'],
    ['POST', '/rooms'],
    ['DELETE', '/areas/garden'],
    ['PUT', '/scenes/reading'],
    ['DELETE', '/alarms/school-days'],
  ] as const) {
    // The empty body would be incomplete for some of these routes. The answer must still be 403,
    // so the role has to be checked before the content.
    expect((await guest(method, path, {})).status).toBe(403)
  }
  const emittedEvents: unknown[] = []
  hub.hub.emit = (event, payload) => emittedEvents.push([event, payload])
  const room = (await admin('POST', '/rooms', { roomName: 'Wine Cellar' })).data
  expect(room).toMatchObject({ roomName: 'Wine Cellar', id: expect.any(String) })
  // A name that consists only of spaces counts as missing.
  expect((await admin('POST', '/rooms', { roomName: ' ' })).status).toBe(400)
  expect((await admin('GET', `/rooms/${room.id}`)).data).toEqual(room)
  expect((await admin('DELETE', `/rooms/${room.id}`)).status).toBe(200)
  expect((await admin('GET', `/rooms/${room.id}`)).status).toBe(404)
})

test('only installers and administrators get the keys and passwords of an integration', async () => {
  // Holds two configs for each user: first the one from the GET request, then the one from the
  // update event. The socket handler adds to the same array that is stored here.
  const configs = new Map<string, unknown[]>()
  for (const name of ['anna', 'tomaz', 'ana-maria', 'jonas', 'milena']) {
    const call = await signIn(name)
    const { data, accessToken } = await call('GET', '/integrations')
    const receivedConfigs = [data.find(({ id }: { id: string }) => id === 'zwave').config]
    configs.set(name, receivedConfigs)
    const socket = io(hub.url, { auth: { token: accessToken }, transports: ['websocket'] })
    sockets.push(socket)
    socket.on('integration:updated', ({ config }) => receivedConfigs.push(config))
    // Every client must be connected before the change below, or it would miss the event and the
    // poll would never see two entries.
    await new Promise<void>((resolve) => socket.on('connect', resolve))
  }
  const anna = await signIn('anna')
  await anna('PUT', '/integrations/zwave', { integrationName: 'Radio' })
  // Users without access get the event too, but without a config. This adds undefined to their
  // list, so a length of 2 means for everyone that the event has arrived.
  await expect
    .poll(() => [...configs.values()].every((receivedConfigs) => receivedConfigs.length === 2))
    .toBe(true)
  // Read after the change, so both entries of installers and administrators are compared with the
  // config that the hub stores now.
  const { config } = hub.home.integrations.find(({ id }) => id === 'zwave')!
  expect(Object.fromEntries(configs)).toEqual({
    anna: [config, config],
    tomaz: [config, config],
    'ana-maria': [undefined, undefined],
    jonas: [undefined, undefined],
    milena: [undefined, undefined],
  })
})

test('a history of any length is sorted by time and ends with the current value', async () => {
  const call = await signIn('anna')
  const now = Date.now()
  // This change happens just after `now` was read, so the requested ranges end slightly before it.
  // The route treats an end less than a minute ago as the present, and the last point must
  // therefore be the new value.
  await call('POST', control('worktop', 'on_off'), { value: false })
  for (const id of [
    'living-air.temperature',
    'electricity-meter.energy',
    'worktop.on_off',
    'hall-motion.occupancy',
  ]) {
    const value = hub.home.devices.flatMap(({ values }) => values).find((item) => item.id === id)!
    // In days: 1 / 24 is one hour, or 3,600,000 ms. For 365 days the route moves the start to a
    // year before its own clock, slightly later than requested, so the check of the first point
    // still holds.
    for (const days of [1 / 24, 1, 30, 365]) {
      const start = new Date(now - days * 86_400_000).toISOString()
      const end = new Date(now).toISOString()
      const { data } = await call('GET', `/values/${id}/history?start=${start}&end=${end}`)
      const times = data.data.map((point: { timestamp: string }) => point.timestamp)
      // ISO times in UTC have the same format throughout, so sorting them as text also sorts them
      // by time.
      expect(times).toEqual([...times].sort())
      expect(times[0] >= start).toBe(true)
      expect(data.data.at(-1).value).toBe(value.currentValue)
      expect(data.loggingType).toBe(value.loggingType)
    }
  }
  expect((await call('GET', '/values/worktop.on_off/history?start=soon')).status).toBe(400)
  expect((await call('GET', '/values/nothing/history')).status).toBe(404)
})

test('two hubs in one process do not share their homes', async () => {
  const otherHub = await startHub({ simulateActivity: false, extraDevices: 5000 })
  try {
    const call = await signIn('anna')
    const callOther = await signIn('anna', otherHub)
    await call('DELETE', '/devices/worktop')
    expect((await call('GET', '/devices/worktop')).status).toBe(404)
    expect((await callOther('GET', '/devices/worktop')).status).toBe(200)
    const { data } = await callOther('GET', '/devices')
    // The first hub has lost `worktop` and the other has not, hence the 1, plus the 5000 extra
    // devices.
    expect(data.length).toBe(hub.home.devices.length + 1 + 5000)
  } finally {
    // `afterEach` stops only `hub`, so a second hub must be stopped here even if an expectation
    // fails.
    await otherHub.stop()
  }
})

test('a value can only be linked to datapoints of its integration, and residents cannot do this', async () => {
  const resident = await signIn('ana-maria')
  const installer = await signIn('tomaz')
  const values = '/devices/hall-light/values'
  expect((await resident('GET', '/integrations/knx/datapoints')).status).toBe(403)
  const power = {
    valueKey: 'power',
    name: 'Power',
    valueType: 'number',
    unit: 'W',
    settable: false,
  }
  const { data: addedValue } = await installer('POST', values, power)
  expect(addedValue).toMatchObject({ source: 'user', unit: 'W', modeSettable: false })
  // The same key a second time is a conflict, because a device can have each value key only once.
  expect((await installer('POST', values, power)).status).toBe(409)

  const { data: datapoints } = await installer('GET', '/integrations/knx/datapoints')
  // Takes an address that the integration really offers. The made-up one below must be refused,
  // although its type is the same.
  const { groupAddress } = datapoints.knx.find(({ dpt }: { dpt: string }) => dpt === '14.056')
  const links = `${values}/${addedValue.id}/references`
  const knx = { propertyType: 'knx', dpt: 14 }
  expect(
    (await installer('PATCH', links, { status: { ...knx, groupAddress: '31/7/9' } })).status,
  ).toBe(400)
  await installer('PATCH', links, { status: { ...knx, groupAddress }, control: null })
  // Asks the hub again on each call, so the checks see what was stored and not what the PATCH
  // request returned.
  const storedValue = async () => {
    const { data } = await installer('GET', '/devices/hall-light')
    return data.values.find(({ id }: { id: string }) => id === addedValue.id)
  }
  expect((await storedValue()).statusKnx).toEqual({ groupAddress, dptType: 14 })
  await installer('PATCH', links, { status: { ...knx, groupAddress: '' } })
  expect((await storedValue()).statusKnx).toBeUndefined()

  // A value that came with the device cannot be deleted, but one that a user added can.
  expect((await installer('DELETE', `${values}/hall-light.on_off`)).status).toBe(409)
  expect((await installer('DELETE', `${values}/${addedValue.id}`)).status).toBe(200)
  expect(await storedValue()).toBeUndefined()
})

test('deleting an integration also deletes its devices', async () => {
  const admin = await signIn('anna')
  expect((await admin('DELETE', '/integrations/zigbee')).status).toBe(200)
  const remainingIds = new Set(hub.home.devices.map(({ integrationId }) => integrationId))
  // The second entry shows that devices of other integrations were kept.
  expect([remainingIds.has('zigbee'), remainingIds.has('knx')]).toEqual([false, true])
})

test('each dashboard template shows rooms and devices', async () => {
  const { data } = await (await signIn('anna'))('GET', '/dashboards/templates')
  for (const { widgets } of data as { widgets: { widgetType: string }[] }[]) {
    const types = widgets.map(({ widgetType }) => widgetType)
    // Order does not matter, and a template may contain other widgets as well.
    expect(types).toEqual(expect.arrayContaining(['room-list', 'device-list']))
  }
})

test('the simulation goes on without errors after a factory reset', async () => {
  // Must come before `startHub`, so that the hub creates its intervals with the fake timer. Only
  // `setInterval` is replaced, because the requests to the hub need the other timers to run
  // normally.
  vi.useFakeTimers({ toFake: ['setInterval'] })
  const liveHub = await startHub({ simulateActivity: true })
  try {
    const call = await signIn('anna', liveHub)
    expect((await call('POST', '/system/reset/factory', { confirmation: 'DELETE' })).status).toBe(
      200,
    )
    expect(liveHub.home.cameras).toEqual([])
    // Runs a minute of interval callbacks at once, now that the reset has emptied lists such as
    // the cameras. An error thrown in one of them fails the test.
    vi.advanceTimersByTime(60_000)
  } finally {
    vi.useRealTimers()
    await liveHub.stop()
  }
})
