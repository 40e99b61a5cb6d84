/*
 * Checks how raw answers of the cloud service become hub entries, and how roles, contact times and
 * token claims are read. The network is replaced: a test calls `answer` to fix the next response,
 * then `fetchCloudHubs` to read it. The runtime configuration has to be loaded before that,
 * because the address of the request is built from it.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { loadRuntimeConfig } from '../runtimeConfig'
import { fetchCloudHubs, isSameUser, lastSeenText, roleAt } from './cloudHubs'
import { userIdOfToken } from './relayFrames'

afterEach(() => vi.unstubAllGlobals())

/**
 * A string goes out unencoded, so an empty body or HTML reaches the parser as it is. Each call
 * builds a new `Response`, because a body can be read only once.
 */
const answer = (body: unknown, status = 200) =>
  vi.stubGlobal('fetch', () =>
    Promise.resolve(
      new Response(typeof body === 'string' ? body : JSON.stringify(body), {
        status,
        statusText: 'Unauthorized',
      }),
    ),
  )

beforeAll(() => {
  vi.spyOn(console, 'error').mockReturnValue()
})

test('hubs are read from every form of response that the cloud service sends', async () => {
  answer({})
  await loadRuntimeConfig()
  const plain = {
    name: 'Cabin',
    status: 'online',
    updatedAt: '2026-12-01',
    roles: [{ userId: 'u1', role: 'admin' }],
  }
  const cases: [unknown, string[]][] = [
    [
      [
        { ...plain, hubId: 'a', id: 'record' },
        { ...plain, id: 7 },
      ],
      ['a', '7'],
    ],
    [{ hubs: [{ ...plain, hubId: 'a' }, null, { name: 'no id' }] }, ['a']],
    [{}, []],
    ['', []],
    ['"text"', []],
  ]
  for (const [body, ids] of cases) {
    answer(body)
    const hubs = await fetchCloudHubs('token')
    // The body stands on both sides so that a failure shows which case broke.
    expect([body, hubs.map(({ id }) => id)]).toEqual([body, ids])
    for (const hub of hubs) {
      expect(hub.lastSeen).toBe('2026-12-01')
      expect([roleAt(hub, 'u1'), roleAt(hub, undefined)]).toEqual(['admin', 'viewer'])
    }
  }
  answer([{ ...plain, id: 'a', ownerId: 4, roles: [{ userId: 7, role: 'admin' }] }])
  const [numbered] = await fetchCloudHubs('token')
  // The casts pass numbers where the types promise strings. `ownerId` 4 has become "4" by now, but
  // the 7 in `roles` is still a number, so both sides must be compared as text.
  const numbers = [4, 7] as unknown[] as string[]
  expect(numbers.map((id) => isSameUser(numbered!.ownerId, id))).toEqual([true, false])
  expect(numbers.map((id) => roleAt(numbered!, id))).toEqual(['viewer', 'admin'])
  answer('<!doctype html>')
  await expect(fetchCloudHubs('token')).rejects.toThrow(/Received HTML/)
  answer({}, 401)
  await expect(fetchCloudHubs('token')).rejects.toThrow('401 Unauthorized')
})

test('the last contact is shown as "5m ago", and as a date after a week', () => {
  const minute = 60_000
  const day = 24 * 60 * minute
  const now = Date.now()
  // A negative age is a hub whose clock runs ahead. Exactly seven days already counts as old,
  // because the limit is included.
  const cases: [number, string][] = [
    [-minute, 'Just now'],
    [minute / 2, 'Just now'],
    [59 * minute, '59m ago'],
    [23 * 60 * minute, '23h ago'],
    [6 * day, '6d ago'],
    [7 * day, new Date(now - 7 * day).toLocaleDateString()],
  ]
  for (const [age, text] of cases) {
    expect(lastSeenText(new Date(now - age).toISOString())).toBe(text)
  }
})

test('the user’s id is read from a token, also if the name has special characters', () => {
  const token = (claims: object) =>
    `x.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.y`
  expect(userIdOfToken(token({ sub: 'anna', name: 'Žana Müller ÿÿÿ???' }))).toBe('anna')
  expect(userIdOfToken(token({ id: 'žana', sub: 'other' }))).toBe('žana')
  // Without dots there is no second part to decode, and the resulting error is caught.
  expect(userIdOfToken('opaque')).toBe('')
})
