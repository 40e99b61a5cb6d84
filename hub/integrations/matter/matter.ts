/*
 * Simulates Matter controllers behind the hub's API. At the start, each Matter integration gets a
 * fabric and two faulty nodes. Later requests find their integration, then its network, which owns
 * the nodes and creates or deletes their devices. Pairing and interviews first report their
 * progress in stages as events, and change the network only after the last stage. The networks map
 * keeps one network per integration, while facts about the fabric and credentials live in the
 * integration's matter_info.
 */
import { isRecord } from '@/core/parseRecords'
import type { SentIntegration } from '../../home/home'
import type { Hub } from '../../hub'
import { bodyOf, find, HubError, textOf, type RequestContext } from '../../http'
import { createNetwork, newFabric, type MatterNetwork } from './network'

/**
 * How long each stage lasts with simulated activity. A whole pairing has four stages and then two,
 * so it takes 6 × 900 ms, or 5.4 seconds.
 */
const STAGE_MS = 900

/**
 * The stages of each phase, in the order in which they are reported. The keys are also part of the
 * event names, such as matter:interview:progress.
 */
const stages = {
  commissioning: [
    ['discovery', 'Looking for the device'],
    ['pairing', 'Opening a secure session'],
    ['attestation', 'Checking its certificate'],
    ['network', 'Joining the fabric'],
  ],
  interview: [
    ['endpoints', 'Reading its endpoints'],
    ['attributes', 'Reading 12 attributes'],
  ],
} as const

/**
 * Simulates the controller of a Matter network: its nodes, the devices that are created from them,
 * and the pairing of new devices.
 */
export function matter(hub: Hub) {
  const { api, home, emit } = hub
  // Must exist before the loop below, which already calls networkOf.
  const networks = new Map<string, MatterNetwork>()

  for (const integration of home.integrations) {
    if (integration.integrationType !== 'matter') continue
    integration.matter_info = {
      ...newFabric(),
      schemaVersion: 11,
      minSchemaVersion: 9,
      sdkVersion: '2026.4.1',
      wifiCredentialsSet: true,
      threadDatasetSet: false,
    }
    networkOf(integration.id).addFaultyNodes()
  }

  // Creates a network on first use and keeps it. The network counts its pairings and remembers
  // unread endpoints, so a second one for the same id would start again with the first pairable
  // device.
  function networkOf(id: string) {
    const network = networks.get(id) ?? createNetwork(hub, id)
    networks.set(id, network)
    return network
  }

  const integrationOf = (call: RequestContext): SentIntegration =>
    find(home.integrations, call.req.param('id') ?? '', 'Integration')

  // Looks for the node within the integration of the request, so a node id of another integration
  // gives 404.
  function nodeOf(call: RequestContext) {
    const network = networkOf(integrationOf(call).id)
    const node = network.nodes.find(({ node_id }) => node_id === call.req.param('node'))
    if (!node) throw new HubError(404, 'Node not found')
    return { network, node }
  }

  async function reportStages(integrationId: string, phase: keyof typeof stages) {
    for (const [stage, message] of stages[phase]) {
      // Reported before the wait, so the message describes what is going on, not what is done.
      emit(`matter:${phase}:progress`, { integrationId, stage, message })
      if (hub.simulateActivity) await new Promise<void>((resolve) => hub.after(STAGE_MS, resolve))
    }
  }

  api.get('/integrations/:id/matter-nodes', (call) =>
    call.json(networkOf(integrationOf(call).id).nodes),
  )

  api.delete('/integrations/:id/matter-nodes/:node', (call) => {
    const { network, node } = nodeOf(call)
    // Also deletes the devices that belong to the node.
    network.remove(node)
    return call.json({ success: true })
  })

  api.post('/integrations/:id/matter/commission', async (call) => {
    const { id } = integrationOf(call)
    const body = await bodyOf(call)
    const isQrCode = body.method === 'qrcode'
    const code = textOf(body, isQrCode ? 'qrCode' : 'pairingCode')
    if (!isQrCode && !/^[\d -]{8,}$/.test(code)) {
      throw new HubError(400, 'A pairing code has at least eight digits')
    }
    // Runs before the check for zeros, so the client sees all four commissioning stages and then
    // the failure, as with a real device that stays silent.
    await reportStages(id, 'commissioning')
    // A code of only zeros simulates a device that no longer accepts pairing.
    if (/^[0 -]+$/.test(code)) throw new HubError(504, 'No device answers to this code')
    await reportStages(id, 'interview')
    // The code has no influence on which device joins: pairDevice takes the next one in its list,
    // and answers with 504 when the list is used up.
    const devices = networkOf(id).pairDevice()
    return call.json({ deviceNames: devices.map(({ deviceName }) => deviceName) })
  })

  api.post('/integrations/:id/matter/nodes/:node/create-devices', (call) => {
    const { network, node } = nodeOf(call)
    // Returns just the devices that were missing from the home. A second call in a row therefore
    // gives an empty list.
    const newDevices = network.createDevices(node)
    return call.json({ newDeviceIds: newDevices.map(({ id }) => id), customDevices: [] })
  })

  api.post('/integrations/:id/matter/nodes/:node/interview', async (call) => {
    // An unknown node is refused before any progress is reported. An offline one is refused after
    // the stages, by network.interview.
    const { network, node } = nodeOf(call)
    await reportStages(integrationOf(call).id, 'interview')
    const { previousDeviceCount, newDevices } = network.interview(node)
    return call.json({
      previousDeviceCount,
      newDeviceIds: newDevices.map(({ id }) => id),
      customDevices: [],
    })
  })

  api.get('/integrations/:id/matter/diagnostics', (call) => {
    const { id, connected, matter_info } = integrationOf(call)
    // The stored facts come first, so the current state below wins over a stored field of the same
    // name.
    return call.json({
      ...(matter_info as object),
      status: connected ? 'connected' : 'disconnected',
      fabricIndex: 1,
      commissionedNodeCount: networkOf(id).nodes.length,
      storagePath: '/var/lib/hub/matter',
      physicalInterfaces: ['eth0'],
      virtualInterfaces: [],
      udpTest: { success: true, boundAddress: '::', boundPort: 5540 },
      recommendations: ['Set a Thread dataset before you add devices that speak Thread'],
    })
  })

  api.post('/integrations/:id/matter/reset-fabric', (call) => {
    const integration = integrationOf(call)
    const network = networkOf(integration.id)
    // Goes through a copy, because remove takes the node out of this same list. Looping over the
    // list itself would skip every second node.
    for (const node of [...network.nodes]) network.remove(node)
    // The new ids come last and replace the old ones, while the other facts, such as the flags for
    // stored credentials, stay.
    integration.matter_info = { ...(integration.matter_info as object), ...newFabric() }
    return call.json({ success: true })
  })

  /**
   * Receives the credentials of the home's Wi-Fi or Thread network. The hub only stores that they
   * were set, not the credentials themselves.
   */
  api.post('/integrations/:id/action', async (call) => {
    const integration = integrationOf(call)
    const { action, parameters } = await bodyOf(call)
    // Anything but an object counts as an empty set of credentials.
    const credentials = isRecord(parameters) ? parameters : {}
    const matterInfo = { ...(integration.matter_info as object) }
    if (action === 'set_wifi_credentials') {
      // What textOf returns is dropped here, so neither the name nor the password reaches
      // matter_info.
      textOf(credentials, 'ssid')
      textOf(credentials, 'password')
      integration.matter_info = { ...matterInfo, wifiCredentialsSet: true }
    } else if (action === 'set_thread_dataset') {
      // Demands whole bytes: "0e08" passes, "0e0" doesn't, as one digit is left over. Upper and
      // lower case are both fine.
      if (!/^([\da-f]{2})+$/i.test(textOf(credentials, 'dataset'))) {
        throw new HubError(400, 'A dataset is written in hexadecimal')
      }
      integration.matter_info = { ...matterInfo, threadDatasetSet: true }
    } else throw new HubError(400, 'There is no such action')
    return call.json({ success: true })
  })
}
