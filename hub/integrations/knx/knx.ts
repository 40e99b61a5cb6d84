/*
 * Adds the KNX routes to the hub's API. Requests for one installation first pass knxIntegrationOf,
 * which refuses other integration types. Reads and writes go on through parseRequest, which also
 * demands a live connection and a valid group address, and then reach the bus or the linked
 * device. The bus is created with the function that knxMonitors returns, and so can hand its
 * telegrams to the live monitors.
 */
import { randomBytes } from 'node:crypto'
import type { Hub } from '../../hub'
import { allow, bodyOf, find, HubError, textOf, type RequestContext } from '../../http'
import { parseDeviceValue } from '../../devices'
import { knxBus } from './bus'
import { parseValue } from './encoding'
import { knxMonitors } from './monitors'
import { importProject } from './project'

const SEARCH_MS = 1200
const TOKEN_MINUTES = 15
const scopes = ['knx:remote', 'knx:read-only', 'knx:full-access']

/**
 * Provides the functions that only KNX integrations have: access to the bus, the import of an ETS
 * project, and remote access.
 */
export function knx(hub: Hub) {
  const { api, home } = hub
  const bus = knxBus(hub, knxMonitors(hub))

  function knxIntegrationOf(call: RequestContext) {
    const integration = find(home.integrations, call.req.param('id') ?? '', 'Integration')
    if (integration.integrationType !== 'knx') {
      throw new HubError(400, `${integration.integrationName} is no KNX installation`)
    }
    return integration
  }

  // Checks the state of the integration before it reads the body, so a disabled or disconnected
  // one is answered with 409 whatever was sent.
  async function parseRequest(call: RequestContext) {
    const integration = knxIntegrationOf(call)
    if (!integration.enabled || !integration.connected) {
      throw new HubError(409, `${integration.integrationName} is not connected`)
    }
    const body = await bodyOf(call)
    const groupAddress = textOf(body, 'groupAddress').trim()
    // Text of another form, such as "1/2", gives an empty list and so an undefined main. Once main
    // is defined, the other two parts are as well, which is why the check below can assert them.
    const [main, middle, sub] = /^\d+\/\d+\/\d+$/.test(groupAddress)
      ? groupAddress.split('/').map(Number)
      : []
    if (main === undefined || main > 31 || middle! > 7 || sub! > 255) {
      throw new HubError(400, 'A group address looks like 1/2/3')
    }
    return { integration, body, address: bus.findAddress(integration.id, groupAddress) }
  }

  api.post('/integrations/:id/write', async (call) => {
    const { integration, body, address } = await parseRequest(call)
    // A type in the request goes before the address's own dpt, and that before its dptType. With
    // none of them, parseValue accepts just numbers.
    const dpt = body.dpt ? textOf(body, 'dpt') : (address.dpt ?? address.dptType ?? undefined)
    const newValue = parseValue(textOf(body, 'value'), dpt)
    const link = bus.linkOf(integration.id, address.groupAddress)
    // A control address stands for a command to the device, so the value is first converted to
    // what the device value takes. Another linked address reports a state, which is set directly.
    // An address without a link has no device, so the telegram goes out on the bus from the hub's
    // own address.
    if (link?.direction === 'control') {
      home.command(link.device.id, link.value.valueKey, parseDeviceValue(link.value, newValue))
    } else if (link) home.setValue(link.device.id, link.value.valueKey, newValue)
    else
      bus.send({
        integration,
        source: bus.ownAddressOf(integration),
        address,
        apci: 'Write',
        value: newValue,
      })
    return call.json({ success: true })
  })

  api.post('/integrations/:id/read', async (call) => {
    const { integration, address } = await parseRequest(call)
    bus.read(integration, address)
    return call.json({ success: true })
  })

  api.get('/system/network-interfaces', (call) => {
    allow(call, 'installer')
    return call.json([
      { value: '', label: 'Auto (let driver choose)' },
      { value: 'eth0', label: 'eth0 (192.168.1.10)' },
      { value: 'wlan0', label: 'wlan0 (192.168.1.11)' },
    ])
  })

  api.post('/integrations/:id/knx/discover', async (call) => {
    knxIntegrationOf(call)
    // The wait imitates a search, and falls away when the hub runs without simulated activity.
    if (hub.simulateActivity) await new Promise<void>((resolve) => hub.after(SEARCH_MS, resolve))
    return call.json({
      interfaces: [
        { name: 'Distribution Board', ip: '192.168.1.20', port: 3671, mac: '00:24:6D:01:4A:7C' },
        { name: 'Garage', ip: '192.168.1.21', port: 3671 },
      ],
    })
  })

  api.post('/integrations/:id/ets-import', async (call) => {
    const { id } = knxIntegrationOf(call)
    return call.json(await importProject(hub, id, (await call.req.parseBody()).file))
  })

  api.post('/integrations/:id/remote-access/token', async (call) => {
    knxIntegrationOf(call)
    const scope = textOf(await bodyOf(call), 'scope')
    if (!scopes.includes(scope)) throw new HubError(400, `There is no scope "${scope}"`)
    const expiresAt = new Date(Date.now() + TOKEN_MINUTES * 60_000).toISOString()
    // 32 random bytes become 43 characters that can stand in a URL without escaping.
    return call.json({ token: randomBytes(32).toString('base64url'), expiresAt })
  })
}
