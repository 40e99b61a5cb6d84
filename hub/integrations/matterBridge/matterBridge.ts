/*
 * Simulates bridges that offer devices of the home to other Matter controllers. Each bridge lives
 * in the bridges map, in memory, with its entries, while its settings are part of the
 * integration's config. Two handlers wrap the general routes that create and change integrations:
 * they add the defaults, check the settings and keep the connection state in step. The other
 * routes find the bridge of their integration and work on its entries, which refer to devices by
 * id, so device details are looked up anew for each response.
 */
import { randomUUID } from 'node:crypto'
import type { BridgeDevice, ValueMapping } from '@/integrations/matter-bridge/devices/bridgeDevices'
import { isPasscode, newPasscode } from '@/integrations/matter-bridge/settings/passcode'
import { isRecord } from '@/core/parseRecords'
import type { SentDevice, SentIntegration } from '../../home/home'
import type { Hub } from '../../hub'
import { bodyOf, find, flagOf, HubError, numberIn, textOf, type RequestContext } from '../../http'
import { integrationFor } from '../integrationFor'
import { bridgeDeviceTypes, mappingsFor, matterTypeFor } from './deviceTypes'

/**
 * Stored without the device, which toResponse adds from the home's current list.
 */
type Entry = Omit<BridgeDevice, 'device'>

interface Bridge {
  entries: Entry[]
  /**
   * The endpoint number that was given out last, not the number of entries.
   */
  endpoints: number
  /** How many other controllers are paired with the bridge. */
  fabrics: number
}

/**
 * A listed device that the home doesn't have is skipped.
 */
const INITIAL_DEVICES = ['living-ceiling', 'floor-lamp', 'kitchen-ceiling', 'awning', 'bedroom-ac']

/** Shares devices of the home with other Matter controllers. */
export function matterBridge({ api, home, emitPerUser }: Hub) {
  // Must exist before the loop below, which fills it through bridgeOf.
  const bridges = new Map<string, Bridge>()

  for (const integration of home.integrations) {
    if (integration.integrationType !== 'matter_bridge') continue
    startBridge(integration)
    const bridge = bridgeOf(integration.id)
    bridge.fabrics = 2
    for (const id of INITIAL_DEVICES) {
      const device = home.devices.find((item) => item.id === id)
      if (device) addEntry(bridge, device)
    }
  }

  /** Fills in the default configuration of a new bridge, with a passcode of its own. */
  function startBridge(integration: SentIntegration) {
    const bridgeName = integration.integrationName
    const defaultConfig = { bridgeName, port: 5541, discriminator: 3841, passcode: newPasscode() }
    // Existing settings come last and win, so a bridge that already has a passcode keeps it. The
    // defaults just fill gaps.
    integration.config = { ...defaultConfig, ...(integration.config as object) }
    integration.connected = integration.enabled === true
  }

  // Creates an empty bridge on first use. Its endpoint count starts at 1, so the first entry gets
  // endpoint 2.
  function bridgeOf(id: string): Bridge {
    const bridge = bridges.get(id) ?? { entries: [], endpoints: 1, fabrics: 0 }
    bridges.set(id, bridge)
    return bridge
  }

  function addEntry(bridge: Bridge, device: SentDevice, type = matterTypeFor(device) ?? ''): Entry {
    const entry = {
      id: randomUUID(),
      deviceId: device.id,
      matterDeviceType: type,
      endpointIndex: ++bridge.endpoints,
      enabled: true,
      valueMappings: mappingsFor(type, device),
    }
    bridge.entries.push(entry)
    return entry
  }

  const integrationOf = (call: RequestContext): SentIntegration =>
    find(home.integrations, call.req.param('id') ?? '', 'Integration')

  // Reduces each value to what is needed to identify it. Its current state isn't included.
  const deviceInfo = ({ deviceName, deviceType, deviceControl, values }: SentDevice) => ({
    deviceName,
    deviceType,
    deviceControl,
    deviceValues: values.map(({ id, valueKey, name }) => ({ id, valueKey, name })),
  })

  const toResponse = (entry: Entry) => {
    const device = home.devices.find(({ id }) => id === entry.deviceId)
    // An entry can outlive its device. Then device is undefined and is absent from the JSON.
    return { ...entry, device: device && deviceInfo(device) }
  }

  // Devices without a Matter type are left out, and so are those that the bridge already has,
  // whether their entry is enabled or not.
  const eligibleDevices = ({ entries }: Bridge) =>
    home.devices.filter(
      (device) => matterTypeFor(device) && !entries.some(({ deviceId }) => deviceId === device.id),
    )

  function runningBridge(call: RequestContext): Bridge {
    const { id, enabled } = integrationOf(call)
    if (!enabled) throw new HubError(409, 'The bridge is not running')
    return bridgeOf(id)
  }

  // Wraps the handler that creates integrations, so it has to be registered before that one. The
  // new integration exists only after next.
  api.post('/integrations', async (call, next) => {
    const { integrationType } = await bodyOf(call)
    await next()
    const newIntegration = home.integrations.at(-1)
    // A refused request adds nothing, and the last integration would then be an older one that
    // must not be set up again.
    if (integrationType !== 'matter_bridge' || !newIntegration || !call.res.ok) return
    startBridge(newIntegration)
    // The defaults were added after the integration had been created, so clients need the
    // completed version. Each user gets their own view of it.
    emitPerUser('integration:updated', (user) => integrationFor(newIntegration, user))
  })

  api.put('/integrations/:id', async (call, next) => {
    const integration = integrationOf(call)
    if (integration.integrationType !== 'matter_bridge') return next()
    const { config } = await bodyOf(call)
    // Checked before next, so settings that are refused here never reach the handler that stores
    // them. A request without a config, such as a mere renaming, skips the checks.
    if (isRecord(config)) {
      numberIn(config, 'port', 1024, 65535)
      numberIn(config, 'discriminator', 0, 4095)
      if (!isPasscode(config.passcode))
        throw new HubError(400, 'This passcode is too easy to guess')
    }
    await next()
    // The request may have switched the bridge on or off, and a bridge counts as connected exactly
    // while it is enabled.
    integration.connected = integration.enabled === true
  })

  api.get('/integrations/:id/matter-bridge/status', (call) => {
    const { id, enabled, config } = integrationOf(call)
    const { entries, fabrics } = bridgeOf(id)
    // Relies on startBridge having filled in both numbers.
    const { passcode, discriminator } = config as { passcode: number; discriminator: number }
    // Eleven digits: one from the discriminator's remainder, its last two digits, and the passcode
    // padded to eight. Discriminator 3841 gives 3 + 1 = 4 and "41", so with passcode 4567 the
    // result is 44100004567.
    const digits = `${3 + (discriminator % 5)}${String(discriminator).padStart(2, '0').slice(-2)}${String(passcode).padStart(8, '0')}`
    return call.json({
      running: enabled,
      commissioned: fabrics > 0,
      fabricCount: fabrics,
      deviceCount: entries.filter((entry) => entry.enabled).length,
      qrCode: `MT:${(BigInt(digits) * 7919n).toString(36).toUpperCase().padStart(19, '0')}`,
      pairingCode: digits,
    })
  })

  api.get('/integrations/:id/matter-bridge/device-types', (call) => call.json(bridgeDeviceTypes))

  api.get('/integrations/:id/matter-bridge/eligible-devices', (call) =>
    call.json(
      eligibleDevices(bridgeOf(integrationOf(call).id)).map((device) => ({
        id: device.id,
        ...deviceInfo(device),
        integration: home.integrations.find(({ id }) => id === device.integrationId),
        room: home.rooms.find(({ id }) => id === device.roomId),
      })),
    ),
  )

  api.get('/integrations/:id/matter-bridge/devices', (call) =>
    call.json(bridgeOf(integrationOf(call).id).entries.map(toResponse)),
  )

  api.post('/integrations/:id/matter-bridge/devices', async (call) => {
    const bridge = bridgeOf(integrationOf(call).id)
    const body = await bodyOf(call)
    const device = find(home.devices, textOf(body, 'deviceId'), 'Device')
    // A device can have one entry per bridge. Sync keeps to the same rule through eligibleDevices.
    if (bridge.entries.some(({ deviceId }) => deviceId === device.id)) {
      throw new HubError(409, `${device.deviceName} is on the bridge already`)
    }
    // The type is checked before addEntry runs, so an unknown type leaves the bridge unchanged.
    const entry = addEntry(bridge, device, typeIn(body))
    const mappings = mappingsIn(body)
    // An empty list keeps the default mappings that addEntry has chosen.
    if (mappings.length > 0) entry.valueMappings = mappings
    return call.json(toResponse(entry), 201)
  })

  api.get('/integrations/:id/matter-bridge/devices/:entry', (call) =>
    call.json(toResponse(entryOf(call))),
  )

  api.put('/integrations/:id/matter-bridge/devices/:entry', async (call) => {
    const entry = entryOf(call)
    const body = await bodyOf(call)
    // Just the fields that were sent are changed. A new type alone leaves the mappings as they
    // are, and an empty list of mappings clears them, unlike when a device is added.
    if ('enabled' in body) entry.enabled = flagOf(body, 'enabled')
    if ('matterDeviceType' in body) entry.matterDeviceType = typeIn(body)
    if ('valueMappings' in body) entry.valueMappings = mappingsIn(body)
    return call.json(toResponse(entry))
  })

  api.delete('/integrations/:id/matter-bridge/devices/:entry', (call) => {
    const { entries } = bridgeOf(integrationOf(call).id)
    // entryOf returns the object from this same list, so indexOf finds it by identity.
    entries.splice(entries.indexOf(entryOf(call)), 1)
    return call.json({ success: true })
  })

  api.post('/integrations/:id/matter-bridge/sync', (call) => {
    const bridge = runningBridge(call)
    // Counted first, because addEntry appends to the same list. With five entries and three new
    // devices, the answer is three created and five skipped; counted afterwards, it would be
    // eight.
    const skipped = bridge.entries.length
    const created = eligibleDevices(bridge).map((device) => addEntry(bridge, device)).length
    return call.json({ created, updated: 0, skipped, errors: [] })
  })

  api.post('/integrations/:id/matter-bridge/commissioning/open', (call) => {
    runningBridge(call)
    return call.json({ success: true })
  })

  api.post('/integrations/:id/matter-bridge/commissioning/reset', (call) => {
    // Only the pairings are forgotten: the status then says that the bridge isn't commissioned,
    // while its entries stay.
    runningBridge(call).fabrics = 0
    return call.json({ success: true })
  })

  // Defined after the routes that use it, which works because they call it only when a request
  // arrives.
  const entryOf = (call: RequestContext) =>
    find(bridgeOf(integrationOf(call).id).entries, call.req.param('entry') ?? '', 'Bridged device')
}

function typeIn(body: Record<string, unknown>): string {
  const type = textOf(body, 'matterDeviceType')
  if (!bridgeDeviceTypes.some((known) => known.type === type)) {
    throw new HubError(400, 'There is no such Matter device type')
  }
  return type
}

/**
 * Accepts an empty list. Each item must be an object with a valueId, as a mapping without one
 * would point to no value of the device.
 */
function mappingsIn({ valueMappings }: Record<string, unknown>): ValueMapping[] {
  if (!Array.isArray(valueMappings) || !valueMappings.every(isRecord)) {
    throw new HubError(400, 'valueMappings must be a list')
  }
  if (valueMappings.some(({ valueId }) => !valueId)) {
    throw new HubError(400, 'Each mapping must name its value')
  }
  return valueMappings as unknown as ValueMapping[]
}
