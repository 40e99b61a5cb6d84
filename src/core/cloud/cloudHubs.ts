import { formatRelativeTime } from '@/shell/formatRelativeTime'
import { getRuntimeConfig } from '../runtimeConfig'
import { ApiError, httpFetch, parseJsonResponse } from '../transport'

export interface CloudHub {
  id: string
  name: string
  /** Only hubs with the status "online" can be opened. */
  status: string
  version?: string
  ownerId?: string
  lastSeen?: string
  owner?: { name?: string; email?: string }
  shares: { userId: string; role: string }[]
}

/**
 * Loads the hubs of the cloud account. If the service refuses, it throws an `ApiError` with a
 * message such as "401 Unauthorized".
 */
export async function fetchCloudHubs(token: string): Promise<CloudHub[]> {
  const response = await httpFetch(`${getRuntimeConfig().cloudApiUrl}/hub`, {
    headers: { Authorization: `Bearer ${token}` },
  })
  if (!response.ok) {
    const { status, statusText } = response
    throw new ApiError(`${status} ${statusText}`.trim(), status)
  }
  const answer = (await parseJsonResponse(response)) as { hubs?: unknown } | unknown[] | null
  const list = Array.isArray(answer) ? answer : answer?.hubs
  return Array.isArray(list) ? list.map(hubOf).filter(({ id }) => id) : []
}

type RawHub = Partial<Record<string, unknown>> | null

function hubOf(rawHub: RawHub): CloudHub {
  const text = (...names: string[]) => {
    const value = names.map((name) => rawHub?.[name]).find((item) => item)
    return value === undefined ? undefined : String(value)
  }
  const shares = rawHub?.shares ?? rawHub?.roles
  const id = text('hubId', 'id') ?? ''
  return {
    id,
    name: text('name') ?? id,
    status: text('status') ?? 'offline',
    version: text('version'),
    ownerId: text('ownerId'),
    lastSeen: text('lastSeen', 'lastSeenAt', 'updatedAt'),
    owner: (rawHub?.owner as CloudHub['owner']) ?? undefined,
    shares: Array.isArray(shares) ? (shares as CloudHub['shares']) : [],
  }
}

/** Compares two user ids as text, because some cloud services send them as numbers. */
export const isSameUser = (one: unknown, other: unknown): boolean =>
  String(one ?? '') === String(other ?? '')

export const roleAt = (hub: CloudHub, userId: string | undefined): string =>
  hub.shares.find((share) => isSameUser(share?.userId, userId))?.role ?? 'viewer'

/** Returns a text such as "5m ago", or the date after a week. */
export function lastSeenText(moment: string): string {
  const isOld = Date.now() - Date.parse(moment) >= 7 * 24 * 3_600_000
  return isOld ? new Date(moment).toLocaleDateString() : formatRelativeTime(moment)
}
