/*
 * Serves the HTTP routes of a simulated Zigbee coordinator and keeps one network in memory for
 * each integration. Apart from the fixed list of adapters, the routes get their network from
 * `networkOf`, which builds it on first use; its members, groups and join deadline are then
 * changed in place. Joining and interviews run on timers after the request has been answered, so a
 * client sees their outcome by reading the nodes again. A joined device gets into the home through
 * the create-devices route, once its node's interview has completed.
 */
import type { ZigbeeGroup } from '@/integrations/zigbee/zigbee'
import type { Hub } from '../../hub'
import { bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../../http'
import { addDevice } from '../newDevices'
import {
  completesInterview,
  removeNode,
  membersOf,
  withEndpoints,
  addNextNode,
  type Member,
} from './nodes'

const JOIN_MS = 3000
const INTERVIEW_MS = 2500

/** Simulates a Zigbee coordinator with its network. */
export function zigbee(hub: Hub) {
  const { api, home, after } = hub
  const networks = new Map<string, ReturnType<typeof createNetwork>>()

  // Reads the members from the home once. Devices that the home gets later in another way do not
  // appear as nodes. An `openUntil` of 0 means that the network is closed.
  function createNetwork(id: string) {
    const groups: ZigbeeGroup[] = [
      { id: 'group-1', groupId: 1, groupName: 'Kitchen Sockets', members: [{}, {}] },
      { id: 'group-2', groupId: 2, groupName: 'Night Lights', members: [{}] },
    ]
    return { id, members: membersOf(home, id), groups, openUntil: 0 }
  }
  // Looks up the integration before the map, so no network is created for an unknown id. Later
  // calls return the same object, which the routes rely on when they compare members or groups by
  // identity.
  function networkOf(call: RequestContext) {
    const { id } = find(home.integrations, call.req.param('id') ?? '', 'Integration')
    const network = networks.get(id) ?? createNetwork(id)
    networks.set(id, network)
    return network
  }
  // `ieee` may come from a request body and have any type. The strict comparison lets anything but
  // a matching string end in a 404.
  function memberIn({ members }: ReturnType<typeof createNetwork>, ieee: unknown) {
    const member = members.find(({ node }) => node.ieeeAddress === ieee)
    if (!member) throw new HubError(404, 'Node not found')
    return member
  }
  function groupOf(call: RequestContext) {
    const group = networkOf(call).groups.find(
      ({ groupId }) => String(groupId) === call.req.param('groupId'),
    )
    if (!group) throw new HubError(404, 'Group not found')
    return group
  }
  const respondSuccess = (call: RequestContext) => call.json({ success: true })

  // Starts an interview and returns at once. Until the timer fires, the node shows no endpoints
  // and no device can be created from it. For the last joining device the timer sets false again,
  // so it stays in that state.
  function interview(member: Member) {
    member.node.interviewCompleted = false
    after(INTERVIEW_MS, () => (member.node.interviewCompleted = completesInterview(member)))
  }

  api.get('/integrations/:id/zigbee-nodes', (call) => {
    const { id, members } = networkOf(call)
    return call.json({ nodes: members.map((member) => withEndpoints(home, id, member)) })
  })

  api.post('/integrations/:id/zigbee-nodes/:ieee/interview', (call) => {
    interview(memberIn(networkOf(call), call.req.param('ieee')))
    return respondSuccess(call)
  })

  api.post('/integrations/:id/zigbee-nodes/:ieee/create-devices', (call) => {
    const { node, device } = memberIn(networkOf(call), call.req.param('ieee'))
    if (!node.interviewCompleted) throw new HubError(409, 'The node is still being interviewed')
    // The list is empty if the node has no device or the home already has it; neither case is an
    // error.
    return call.json({ created: device && addDevice(hub, device) ? [device.id] : [] })
  })

  api.delete('/integrations/:id/zigbee-nodes/:ieee', (call) => {
    const network = networkOf(call)
    removeNode(home, network.id, network.members, memberIn(network, call.req.param('ieee')))
    return respondSuccess(call)
  })

  api.post('/integrations/:id/zigbee/permit-join', async (call) => {
    const network = networkOf(call)
    const seconds = numberIn(await bodyOf(call), 'duration', 1, 254)
    // The deadline also identifies this opening of the network, so that the timers below can tell
    // whether they still belong to it.
    const until = Date.now() + 1000 * seconds
    network.openUntil = until
    // Tries to add a device after 3 s, then waits 9 s before it starts the next attempt, so
    // devices join about 3, 15 and 27 s after the request. With a duration of 10 s only the first
    // one joins, because the second attempt comes after the deadline.
    const addNext = () =>
      after(JOIN_MS, () => {
        // Stopping sets the deadline to 0 and another permit-join request sets a new one. Either
        // way this chain ends here, so two chains do not add devices side by side.
        if (network.openUntil !== until || Date.now() > until) return
        const member = addNextNode(home, network.id, network.members)
        // All devices have joined. The chain ends, but the network still counts as open until its
        // deadline.
        if (!member) return
        interview(member)
        after(3 * JOIN_MS, addNext)
      })
    addNext()
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zigbee/stop-permit-join', (call) => {
    networkOf(call).openUntil = 0
    return respondSuccess(call)
  })

  api.get('/integrations/:id/zigbee/groups', (call) =>
    call.json({ groups: networkOf(call).groups }),
  )
  api.post('/integrations/:id/zigbee/groups', async (call) => {
    const { groups } = networkOf(call)
    const groupName = textOf(await bodyOf(call), 'name')
    if (groups.some((group) => group.groupName === groupName)) {
      throw new HubError(409, `There is a group "${groupName}" already`)
    }
    // Takes the number after the highest one: groups 1 and 2 lead to 3. The 0 makes the first
    // number 1 when there are no groups, where `Math.max` would otherwise give -Infinity.
    const groupId = Math.max(0, ...groups.map((group) => group.groupId)) + 1
    groups.push({ id: `group-${groupId}`, groupId, groupName, members: [] })
    return respondSuccess(call)
  })
  api.delete('/integrations/:id/zigbee/groups/:groupId', (call) => {
    const { groups } = networkOf(call)
    // `groupOf` throws before `splice` runs if the group is unknown, so `indexOf` always finds its
    // group here.
    groups.splice(groups.indexOf(groupOf(call)), 1)
    return respondSuccess(call)
  })
  api.post('/integrations/:id/zigbee/groups/:groupId/members', async (call) => {
    const group = groupOf(call)
    const body = await bodyOf(call)
    const { node } = memberIn(networkOf(call), body.ieee)
    const endpointNumber = numberIn(body, 'endpointNumber', 1, 240)
    // `members` may be absent in a group, hence the fallback to an empty list.
    group.members = [...(group.members ?? []), { ieee: node.ieeeAddress, endpointNumber }]
    return respondSuccess(call)
  })

  api.get('/integrations/:id/zigbee/adapters', (call) =>
    call.json({
      adapters: [
        { path: '/dev/ttyS0', identified: false, description: 'Serial port of the board' },
        {
          path: '/dev/ttyUSB0',
          identified: true,
          description: 'Zigbee coordinator',
          vendorId: '10c4',
          productId: 'ea60',
        },
      ],
    }),
  )
  api.get('/integrations/:id/zigbee/diagnostics', (call) => {
    // No timer closes the network. Whether it is open follows from comparing the deadline with the
    // current time.
    const { members, openUntil } = networkOf(call)
    return call.json({
      coordinator: { type: 'EZSP v13', firmware: '7.4.3' },
      network: { panId: '0x1a62', channel: 15, open: openUntil > Date.now() },
      nodes: {
        routers: members.filter(({ node }) => node.deviceType === 'Router').length,
        endDevices: members.filter(({ node }) => node.deviceType === 'EndDevice').length,
      },
    })
  })
}
