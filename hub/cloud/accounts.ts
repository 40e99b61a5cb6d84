import { createHmac, randomBytes } from 'node:crypto'
import type { Home } from '../home/home'

/* The accounts of the cloud service, their tokens, and the hubs that they may use. */

export interface CloudAccount {
  id: string
  email: string
  name: string
  password: string
  /**
   * Id of the same person's account at the demonstration hub. Newly registered cloud accounts have
   * none.
   */
  hubUserId?: string
}

interface CloudHub {
  hubId: string
  name: string
  status: 'online' | 'offline' | 'error'
  version?: string
  lastSeen: string
  ownerId: string
  owner: { name: string; email: string }
  shares: { userId: string; role: string }[]
}

export const accountsOf = (home: Home): CloudAccount[] =>
  home.users.map(({ id, email, name, password }) => ({
    id: `cloud-${id}`,
    email,
    name,
    password,
    hubUserId: id,
  }))

/**
 * Returns the hubs that the cloud service knows: the running one, a lake cabin, and the flat of a
 * neighbour. The cabin is online only if a second hub runs for it.
 */
export function hubsOf(home: Home, accounts: CloudAccount[], isCabinOnline = false): CloudHub[] {
  const residents = accounts.filter(({ hubUserId }) => hubUserId)
  const [owner, ...others] = residents as [CloudAccount, ...CloudAccount[]]
  const neighbour = { name: 'Vera Kos', email: 'vera@kos.example' }
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const roleOf = ({ hubUserId }: CloudAccount) => {
    const role = home.users.find(({ id }) => id === hubUserId)?.role ?? 'guest'
    return role === 'guest' || role === 'service' ? 'viewer' : role
  }
  return [
    {
      hubId: home.hubId,
      name: home.name,
      status: 'online',
      version: '4.2.0',
      lastSeen: hoursAgo(0),
      ownerId: owner.id,
      owner: { name: owner.name, email: owner.email },
      shares: others.map((account) => ({ userId: account.id, role: roleOf(account) })),
    },
    {
      hubId: 'hub-lake-cabin',
      name: 'Lake Cabin',
      status: isCabinOnline ? 'online' : 'offline',
      version: '4.1.3',
      lastSeen: hoursAgo(75),
      ownerId: owner.id,
      owner: { name: owner.name, email: owner.email },
      shares: [],
    },
    {
      hubId: 'hub-vera-flat',
      name: "Vera's Flat",
      status: 'error',
      version: '4.2.0',
      lastSeen: hoursAgo(2),
      ownerId: 'cloud-vera',
      owner: neighbour,
      shares: [{ userId: owner.id, role: 'admin' }],
    },
  ]
}

export const mayUse = (hub: CloudHub, userId: string) =>
  hub.ownerId === userId || hub.shares.some((share) => share.userId === userId)

const secret = randomBytes(32)

/** Issues a JWT, because clients read from the token's payload which user is signed in. */
export function issueCloudToken({ id, name, email }: CloudAccount, lifeSeconds = 24 * 3600) {
  const exp = Math.floor(Date.now() / 1000) + lifeSeconds
  const signedPart = [
    { alg: 'HS256', typ: 'JWT' },
    { sub: id, name, email, exp },
  ]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.')
  return `${signedPart}.${sign(signedPart)}`
}

/**
 * Returns the id of the account for which a token was issued, or null if the token is forged or has
 * expired.
 */
export function readCloudToken(token: unknown): string | null {
  const [head = '', payload = '', signature] = String(token ?? '').split('.')
  if (!payload || signature !== sign(`${head}.${payload}`)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as {
    sub: string
    exp: number
  }
  return claims.exp > Date.now() / 1000 ? claims.sub : null
}

const sign = (text: string) => createHmac('sha256', secret).update(text).digest('base64url')
