/*
 * Simulates the link between the hub and a cloud service, including the accounts the hub is shared
 * with. Registration creates the state that reconnecting and sharing require, and ending it also
 * removes the shares. Both are held in variables of `cloudServices`, so they last only as long as
 * this set of routes. A connection counts as established once a timer has run out.
 */
import { randomUUID } from 'node:crypto'
import type { CloudStatus } from '@/settings/system/cloud/useCloud'
import type { CloudShare, ShareRole } from '@/settings/system/cloud/useCloudShares'
import { allow, bodyOf, HubError, textOf } from '../http'
import type { Hub } from '../hub'

const CONNECT_MS = 1500
const ROLES: ShareRole[] = ['viewer', 'editor', 'admin']

/** Registers the hub with the cloud service, and shares the hub with other cloud accounts. */
export function cloudServices({ api, after, home }: Hub) {
  let cloud: Partial<CloudStatus> = { registered: false }
  let shares: CloudShare[] = []

  api.get('/cloud/status', (call) => {
    allow(call, 'resident')
    return call.json(cloud)
  })
  api.post('/cloud/register', async (call) => {
    allow(call)
    const body = await bodyOf(call)
    const email = emailOf(body)
    // Checked after the body has been read. Nothing is awaited between here and the assignment, so
    // two simultaneous requests can't both register the hub.
    if (cloud.registered) throw new HubError(409, 'This hub is already registered')
    cloud = {
      registered: true,
      email,
      cloudApiUrl: cloudUrlOf(body.cloudApiUrl),
      hubId: home.hubId,
    }
    connect()
    return call.json(cloud)
  })
  api.delete('/cloud/register', (call) => {
    allow(call)
    cloud = { registered: false }
    shares = []
    return call.json({ success: true })
  })
  api.post('/cloud/reconnect', (call) => {
    allow(call)
    requireRegistration()
    connect()
    return call.json({ success: true })
  })

  api.get('/cloud/shares', (call) => {
    allow(call)
    return call.json({ shares })
  })
  api.post('/cloud/shares', async (call) => {
    allow(call)
    requireRegistration()
    const body = await bodyOf(call)
    const email = emailOf(body)
    const role = ROLES.find((name) => name === body.role)
    if (!role) throw new HubError(400, `role must be one of ${ROLES.join(', ')}`)
    if (shares.some((share) => share.email === email)) {
      throw new HubError(409, 'This hub is already shared with this account')
    }
    // The name is copied when the share is made and stays undefined if no user of the home has
    // this address.
    const name = home.users.find((user) => user.email === email)?.name
    shares.push({ userId: randomUUID(), name, email, role })
    return call.json({ success: true }, 201)
  })
  api.delete('/cloud/shares/:userId', (call) => {
    allow(call)
    // An unknown id filters nothing out, so equal lengths mean that the share doesn't exist.
    const remainingShares = shares.filter(({ userId }) => userId !== call.req.param('userId'))
    if (remainingShares.length === shares.length) throw new HubError(404, 'Share not found')
    shares = remainingShares
    return call.json({ success: true })
  })

  function connect() {
    // The timer keeps this object rather than reading `cloud` later. If the hub is unregistered
    // within the 1.5 seconds, `cloud` is a new object, and the late callback can't mark it as
    // connected.
    const registration = cloud
    registration.connectionStatus = 'connecting'
    after(CONNECT_MS, () => (registration.connectionStatus = 'connected'))
  }

  function requireRegistration() {
    if (!cloud.registered) throw new HubError(409, 'This hub is not registered')
  }
}

function emailOf(body: Record<string, unknown>): string {
  // Lower case makes the check for duplicate shares independent of how the address was typed.
  const email = textOf(body, 'email').trim().toLowerCase()
  if (!/^\S+@\S+$/.test(email)) throw new HubError(400, 'This is no e-mail address')
  return email
}

function cloudUrlOf(value: unknown): string {
  // Only a missing value gets the default address. Null or text that isn't a full URL is refused
  // with 400.
  if (value === undefined) return 'https://cloud.yavo.example:3002'
  if (typeof value === 'string' && URL.canParse(value)) return value
  throw new HubError(400, 'cloudApiUrl must be an address')
}
