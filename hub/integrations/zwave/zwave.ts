/*
 * Serves the HTTP routes of a simulated Z-Wave controller and keeps one network in memory for each
 * integration. A network joins the members, the pairing and the interview, which all work on the
 * same array of members. Pairing, interviews and healing the whole network answer their request at
 * once and then proceed on timers, reporting each step as an event. To add a device, a client
 * starts the inclusion, grants security classes, sends a PIN if asked, and creates the device once
 * the interview is complete.
 */
import type { Hub } from '../../hub'
import { bodyOf, find, HubError, type RequestContext } from '../../http'
import { addDevice } from '../newDevices'
import { removeNode, membersOf, addNextNode, type Member } from './network'
import { createPairing, STAGE_MS } from './pairing'

const interviewStages = ['ProtocolInfo', 'NodeInfo', 'CommandClasses', 'Complete']

/** Simulates a Z-Wave controller with its network. */
export function zwave(hub: Hub) {
  const { api, home, emit, after } = hub
  const networks = new Map<string, ReturnType<typeof createNetwork>>()

  // The connection is checked on every call, so a network that exists already also answers with
  // 503 while its integration is disconnected. Its state is kept and is available again after
  // reconnecting.
  function networkOf(call: RequestContext) {
    const { id, connected } = find(home.integrations, call.req.param('id') ?? '', 'Integration')
    if (!connected) throw new HubError(503, 'The controller does not answer')
    const network = networks.get(id) ?? createNetwork(hub, id)
    networks.set(id, network)
    return network
  }
  function memberOf(call: RequestContext) {
    const { members } = networkOf(call)
    const member = members.find(({ node }) => String(node.id) === call.req.param('nodeId'))
    if (!member) throw new HubError(404, 'Node not found')
    return member
  }
  const respondSuccess = (call: RequestContext) => call.json({ success: true })

  api.get('/integrations/:id/zwave-nodes', (call) =>
    call.json({ nodes: networkOf(call).members.map(({ node }) => node) }),
  )

  api.delete('/integrations/:id/zwave-nodes/:nodeId', (call) => {
    const { id, members } = networkOf(call)
    // Both lookups return objects of the same stored network, so `removeNode` finds the member by
    // identity.
    removeNode(home, id, members, memberOf(call))
    return respondSuccess(call)
  })

  /** Nodes with similar ids count as neighbours. A dead node has no neighbours. */
  api.get('/integrations/:id/zwave-nodes/:nodeId/neighbors', (call) => {
    const requestedNode = memberOf(call).node
    const nearbyMembers = networkOf(call).members.filter(
      ({ node }) =>
        node !== requestedNode &&
        node.status !== 'dead' &&
        Math.abs(node.id - requestedNode.id) < 4,
    )
    // Node 1 is the controller, which is not among the members and so is added here. Node 5 gets 1
    // and those of the nodes 2 to 8 that exist and are not dead, without itself.
    const neighbors =
      requestedNode.status === 'dead' ? [] : [1, ...nearbyMembers.map(({ node }) => node.id)]
    return call.json({ neighbors })
  })

  api.post('/integrations/:id/zwave/nodes/:nodeId/interview', (call) => {
    networkOf(call).interview(memberOf(call))
    return respondSuccess(call)
  })

  api.post('/integrations/:id/zwave/nodes/:nodeId/create-devices', (call) => {
    const { node, device } = memberOf(call)
    // A repeated interview starts again at the first stage, so this also refuses a node that was
    // complete before, until it has reached the last stage again.
    if (node.interviewStage !== 'Complete') {
      throw new HubError(409, `Node ${node.id} has to be interviewed first`)
    }
    return call.json({ created: device && addDevice(hub, device) ? [device.id] : [] })
  })

  // Only checks that the node can answer. Nothing about the node changes.
  api.post('/integrations/:id/zwave/nodes/:nodeId/heal', (call) => {
    const { node } = memberOf(call)
    if (node.status === 'dead') throw new HubError(504, `Node ${node.id} does not answer`)
    return respondSuccess(call)
  })

  // Throws a 409 if another inclusion or exclusion is running. The later stages reach the client
  // as events, and the pairing then waits for `s2-grant`.
  api.post('/integrations/:id/zwave/include', (call) => {
    networkOf(call).pairing.include()
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zwave/exclude', (call) => {
    networkOf(call).pairing.exclude()
    return respondSuccess(call)
  })
  // Has no effect while an exclusion is running; that one is ended by `stop-exclusion`.
  api.post('/integrations/:id/zwave/stop-inclusion', (call) => {
    networkOf(call).pairing.stopIncluding()
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zwave/stop-exclusion', (call) => {
    networkOf(call).pairing.stopExcluding()
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zwave/s2-grant', async (call) => {
    const { securityClasses } = await bodyOf(call)
    // Checks only that there is a list. `grant` looks for the class numbers it knows and ignores
    // other entries, so an empty list lets the device join without security.
    if (!Array.isArray(securityClasses)) throw new HubError(400, 'securityClasses must be a list')
    networkOf(call).pairing.grant(securityClasses)
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zwave/s2-verify-dsk', async (call) => {
    // A `pin` of false cancels the pairing. A wrong PIN also answers with success here, and the
    // failure follows as a progress event.
    const { pin } = await bodyOf(call)
    networkOf(call).pairing.verifyPin(pin)
    return respondSuccess(call)
  })

  api.post('/integrations/:id/zwave/heal-network', (call) => {
    const network = networkOf(call)
    // Each run takes a new number, so starting again or stopping makes the timers of an earlier
    // run outdated.
    const currentRun = ++network.heal
    const { members } = network
    const emitHealEvent = (event: string, stage: string, message: string) =>
      emit(`zwave:heal:${event}`, { integrationId: network.id, stage, message })
    // Sleeping nodes count as alive here; only dead ones fail.
    const isAlive = ({ node }: Member) => node.status !== 'dead'
    // Handles one member every 300 ms. With five members the progress events come after 0.3 to 1.5
    // s, and `done` follows at about 1.8 s. The array is the live one, so a node that joins
    // meanwhile is healed as well.
    const step = (index: number) =>
      after(STAGE_MS / 3, () => {
        // A run that was stopped or replaced ends silently, without a `done` event.
        if (currentRun !== network.heal) return
        const member = members[index]
        if (!member) {
          const healed = members.filter(isAlive).length
          return emitHealEvent('done', 'done', `${healed} of ${members.length} nodes healed`)
        }
        const result = isAlive(member) ? 'new routes' : 'does not answer'
        emitHealEvent('progress', 'healing', `Node ${member.node.id}: ${result}`)
        step(index + 1)
      })
    step(0)
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zwave/stop-heal-network', (call) => {
    networkOf(call).heal++
    return respondSuccess(call)
  })

  // The count includes the controller, which has id 1 and is not in `members`.
  api.get('/integrations/:id/zwave/diagnostics', (call) =>
    call.json({
      homeId: '0xe7a41c09',
      ownNodeId: 1,
      sdkVersion: '7.21.3',
      firmwareVersion: '1.40',
      nodeCount: networkOf(call).members.length + 1,
    }),
  )
  // Does not look up the integration, so the ports can be listed even while the controller is
  // disconnected.
  api.get('/integrations/:id/zwave/ports', (call) =>
    call.json({ ports: ['/dev/ttyACM0', '/dev/ttyUSB0', '/dev/ttyS0'] }),
  )
}

/**
 * Creates the state of one integration's network. `heal` is the number of the current healing run.
 * The members array must be changed in place and not replaced, because the pairing callbacks hold
 * on to it.
 */
function createNetwork(hub: Hub, id: string) {
  const { home, emit, after } = hub
  const members = membersOf(home, id)
  const emitNodeEvent = (node: Member['node'], event: string, stage: string, message: string) =>
    emit(`zwave:${event}`, { integrationId: id, nodeId: node.id, stage, message })

  /** Interviews a node stage by stage. The interview of a dead node fails. */
  function interview({ node }: Member, stage = 0) {
    // Each of the four stages takes 450 ms, so an interview lasts 1.8 s. The status is checked
    // again at every stage, and a dead node keeps the stage it had.
    after(STAGE_MS / 2, () => {
      if (node.status === 'dead') {
        return emitNodeEvent(
          node,
          'interview:progress',
          'Failed',
          `Node ${node.id} does not answer`,
        )
      }
      node.interviewStage = interviewStages[stage]
      emitNodeEvent(node, 'interview:progress', node.interviewStage!, `Step ${stage + 1} of 4`)
      if (stage + 1 < interviewStages.length) interview({ node }, stage + 1)
      else if (!node.isListening) {
        node.status = 'sleep'
        emitNodeEvent(node, 'node:status', 'status', 'sleep')
      }
    })
  }

  const pairing = createPairing(hub, id, {
    include({ security }) {
      const member = addNextNode(home, id, members)
      // Replaces the class from the product list by what the user has granted, which is undefined
      // if nothing was granted.
      member.node.highestSecurityClass = security
      interview(member)
      // The pairing sends this text with its `done` event. The interview has only set a timer by
      // then, so its first event comes later.
      return `Node ${member.node.id} has joined`
    },
    exclude() {
      // Removes the node that was added last. In a network where nothing has joined yet, this is
      // the dead repeater, because `membersOf` puts it at the end.
      const last = members.at(-1)
      if (!last) return 'The device was in no network'
      removeNode(home, id, members, last)
      return `Node ${last.node.id} has left`
    },
  })

  return { id, members, pairing, interview, heal: 0 }
}
