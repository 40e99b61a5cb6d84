/*
 * Answers the calls under `/devices` and lets sockets follow single devices. The handlers read and
 * change the objects in `home` directly, so a change shows at the next request. A control request
 * goes from the lookup of the device through `parseDeviceValue` to `home.command`, while edits and
 * deletions change the list first and then emit an event. `devicesOf` and `parseDeviceValue` are
 * exported, so that other code can list an integration's devices or check a value by the same
 * rules.
 */
import { withoutLinks } from './home/buses/links'
import { updateOptionalValues } from './home/deviceClasses'
import type { Home, SentValue } from './home/home'
import type { Hub } from './hub'
import { allow, bodyOf, find, HubError, textOf } from './http'

/**
 * The only fields that a client may change. Others in the request, such as `id` or `values`, are
 * dropped without an error.
 */
const editableFields = new Set([
  'deviceName',
  'shortName',
  'speechFullName',
  'speechShortName',
  'roomId',
  'icon',
  'enabled',
  'config',
  'settings',
  'logicScript',
  'sortOrder',
])

export function devices({ api, home, emit, onSocket }: Hub) {
  const deviceOf = (id: string) => find(home.devices, id, 'Device')

  api.get('/devices', (call) => {
    const { select, integrationId } = call.req.query()
    if (integrationId) return call.json(devicesOf(home, integrationId))
    const fields = select?.split(',')
    return call.json(
      home.devices.map((device) => {
        if (!fields) return { ...device, values: device.values.map(withoutLinks) }
        const room = home.rooms.find(({ id }) => id === device.roomId)
        // The room joins the device's own fields here, so `select=id,room` yields both. Names that
        // match no field are left out.
        const selectedFields = Object.entries({ ...device, room }).filter(([name]) =>
          fields.includes(name),
        )
        return Object.fromEntries(selectedFields)
      }),
    )
  })

  api.get('/devices/for-scenes', (call) => {
    // Without this flag, values that can't be set are dropped, and so are devices that then have
    // none left.
    const includeReadOnly = call.req.query('includeReadOnly') === 'true'
    return call.json(
      home.devices
        .map(({ values, id, ...device }) => ({
          deviceId: id,
          deviceName: device.deviceName,
          deviceType: device.deviceType,
          deviceControl: device.deviceControl,
          roomId: device.roomId,
          icon: device.icon,
          enabled: device.enabled,
          properties: values.filter((value) => includeReadOnly || value.modeSettable !== false),
        }))
        .filter(({ properties }) => includeReadOnly || properties.length),
    )
  })

  api.get('/devices/values/:valueId/options', (call) => {
    const values = home.devices.flatMap((device) => device.values)
    const value = find(values, call.req.param('valueId'), 'Value')
    return call.json({ enum_options: value.enum_options ?? [] })
  })

  // Has to stand after `/devices/for-scenes`: the first matching route answers, so `for-scenes`
  // would otherwise be taken for an id.
  api.get('/devices/:id', (call) => call.json(deviceOf(call.req.param('id'))))

  api.post('/devices/:id/values/:valueKey/control', async (call) => {
    const device = deviceOf(call.req.param('id'))
    const value = device.values.find(({ valueKey }) => valueKey === call.req.param('valueKey'))
    if (!value) throw new HubError(404, 'Value not found')
    if (!device.enabled) throw new HubError(409, `${device.deviceName} is disabled`)
    const body = await bodyOf(call)
    // `parseDeviceValue` throws before the command runs, so a refused value never gets to
    // `home.command`.
    home.command(device.id, value.valueKey, parseDeviceValue(value, body.value))
    return call.json({ success: true })
  })

  api.on(['PUT', 'PATCH'], '/devices/:id', async (call) => {
    allow(call, 'installer')
    const device = deviceOf(call.req.param('id'))
    const body = await bodyOf(call)
    if ('deviceName' in body) textOf(body, 'deviceName')
    // A `roomId` of null skips this check and is stored, which leaves the device without a room.
    if (body.roomId) find(home.rooms, String(body.roomId), 'Room')
    const changes = Object.entries(body).filter(([field]) => editableFields.has(field))
    // Has to be read before `Object.assign` replaces `settings`, because `updateOptionalValues`
    // gets the old settings beside the changed device.
    const previousSettings = device.settings ?? {}
    Object.assign(device, Object.fromEntries(changes), { updatedAt: new Date().toISOString() })
    const plan = home.deviceClasses.find(
      ({ deviceClass }) => deviceClass.classId === device.deviceType,
    )
    if (plan && body.settings) updateOptionalValues(device, plan, previousSettings)
    emit('device:updated', device)
    return call.json(device)
  })

  api.delete('/devices/:id', (call) => {
    allow(call, 'installer')
    const device = deviceOf(call.req.param('id'))
    // `indexOf` needs the very object that is in the list. For a copy it would return -1, and
    // `splice(-1, 1)` would remove the last device.
    home.devices.splice(home.devices.indexOf(device), 1)
    emit('device:deleted', { id: device.id })
    return call.json({ success: true })
  })

  onSocket<{ type?: string; id?: string }>('subscribe', (subscription, socket) => {
    if (subscription?.type === 'device' && subscription.id)
      void socket.join(`device:${subscription.id}`)
  })
  onSocket<{ type?: string; id?: string }>('unsubscribe', (subscription, socket) => {
    if (subscription?.type === 'device' && subscription.id)
      void socket.leave(`device:${subscription.id}`)
  })
}

/** Returns the devices of one integration, each with its room and whether it can be reached. */
export function devicesOf({ devices, rooms, integrations, buses }: Home, integrationId: string) {
  const integration = integrations.find(({ id }) => id === integrationId)
  // Without Z-Wave data the list is empty and `zwaveNodeId` stays undefined, which JSON leaves
  // out.
  const endpoints = buses.datapoints.get(integrationId)?.zwave?.endpoints ?? []
  return devices
    .filter((device) => device.integrationId === integrationId)
    .map((device) => ({
      ...device,
      values: device.values.map(withoutLinks),
      deviceClass: device.deviceType,
      deviceClassId: device.deviceType,
      room: rooms.find(({ id }) => id === device.roomId) ?? null,
      available: Boolean(device.enabled && integration?.connected),
      zwaveNodeId: endpoints.find(({ id }) => id === `zwave-${device.id}`)?.nodeId,
    }))
}

/**
 * Returns the value in the type that the device expects, or throws an error that says what is wrong
 * with the value.
 */
export function parseDeviceValue(value: SentValue, newValue: unknown): unknown {
  // A missing limit becomes infinite, so the range check passes on that side.
  const {
    name,
    valueKey,
    valueType,
    enum_options,
    min_value = -Infinity,
    max_value = Infinity,
  } = value
  const must = (condition: boolean, demand: string) => {
    if (!condition) throw new HubError(400, `${name ?? valueKey} ${demand}`)
  }
  must(value.modeSettable !== false, 'can only be read')
  if (enum_options) {
    // Compares as text, so "2" finds the option whose value is 2. The result is the option's own
    // number, not the text that was sent.
    const option = enum_options.find((item) => String(item.value) === String(newValue))
    must(!!option, `must be one of ${enum_options.map(({ label }) => label).join(', ')}`)
    return option?.value
  }
  must(newValue !== null && typeof newValue === valueType, `must be a ${valueType}`)
  if (valueType === 'number') {
    // Both limits belong to the range: with 0 to 100, 100 passes and 100.5 is refused.
    const isInRange = Number(newValue) >= min_value && Number(newValue) <= max_value
    must(isInRange, `must lie between ${min_value} and ${max_value}`)
  }
  if (valueKey === 'color')
    must(/^#[\da-f]{6}$/i.test(String(newValue)), 'must be a colour like #ffaa00')
  return newValue
}
