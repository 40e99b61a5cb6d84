import { createHmac, randomBytes } from 'node:crypto'
import type { User } from '@/core/user'
import type { Home } from './home/home'

/*
 * A token contains the id of its user or panel, and a signature, so the hub needn't store tokens.
 * When the user or panel is deleted, the token is no longer valid.
 */

const secret = randomBytes(32)

export interface Credential {
  user: User | null
  panelId: string | null
}

type Kind = 'access' | 'refresh' | 'panel'

export function issueToken(kind: Kind, id: string, lifeSeconds = 7 * 24 * 3600): string {
  const claims = { kind, sub: id, exp: Math.floor(Date.now() / 1000) + lifeSeconds }
  const payload = Buffer.from(JSON.stringify(claims)).toString('base64url')
  return `${payload}.${sign(payload)}`
}

/**
 * Returns the id of the user or panel for which a token of this kind was issued, or null if the
 * token is forged or has expired.
 */
export function readToken(kind: Kind, token: string | undefined): string | null {
  const [payload = '', signature] = (token ?? '').split('.')
  if (!payload || signature !== sign(payload)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as {
    kind: Kind
    sub: string
    exp: number
  }
  return claims.kind === kind && claims.exp > Date.now() / 1000 ? claims.sub : null
}

export function credentialOf(home: Home, token: string | undefined): Credential | null {
  const panelId = readToken('panel', token)
  if (panelId) return home.panels.some(({ id }) => id === panelId) ? { user: null, panelId } : null
  const userId = readToken('access', token)
  const account = home.users.find(({ id }) => id === userId)
  return account ? { user: publicUser(account), panelId: null } : null
}

export const publicUser = ({ id, name, email, role }: User): User => ({ id, name, email, role })

const sign = (payload: string) => createHmac('sha256', secret).update(payload).digest('base64url')
