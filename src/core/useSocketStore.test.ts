/*
 * Checks which address a connection to the hub uses. The table writes a mode and addresses into
 * the shared runtime configuration, fakes the native app where needed, and compares the result of
 * `socketEndpoint`. The last test reuses that configuration to tell a panel's connection from a
 * user's.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import {
  getRuntimeConfig,
  loadRuntimeConfig,
  type RuntimeMode,
  setTemporaryHub,
} from './runtimeConfig'
import { socketEndpoint } from './useSocketStore'

beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  await loadRuntimeConfig()
})

const chosen = 'http://10.0.0.7:16161/api'

test.each<[RuntimeMode, apiUrl: string, wsUrl: string, page: string, endpoint: string]>([
  ['local', chosen, 'ws://10.0.0.7:16161', 'http://hall.local', '/'],
  ['electron', '/api', 'ws://localhost:16161', 'http://localhost', '/'],
  ['electron', chosen, 'ws://10.0.0.7:16161', 'http://localhost', 'ws://10.0.0.7:16161'],
  ['capacitor', chosen, 'ws://10.0.0.7:16161', 'http://localhost', 'ws://10.0.0.7:16161'],
  ['capacitor', chosen, 'ws://10.0.0.7:16161', 'https://localhost', 'ws://10.0.0.7:16161'],
  ['cloud', '', 'ws://home.test:3002', 'https://home.test', 'https://home.test'],
  ['cloud', '', 'ws://home.test/live', 'https://home.test', 'https://home.test/live'],
  ['cloud', '', 'wss://cloud.test', 'https://home.test', 'wss://cloud.test'],
])('%s with %s and %s, on a page of %s', (mode, apiUrl, wsUrl, page, endpoint) => {
  Object.assign(getRuntimeConfig(), { mode, apiUrl, wsUrl })
  vi.stubGlobal('Capacitor', { isNativePlatform: () => mode === 'capacitor' })
  expect(socketEndpoint(new URL(page) as unknown as Location)).toBe(endpoint)
})

afterEach(() => vi.unstubAllGlobals())

test('a panel connects to the hub that it was paired with, not to the one that serves its page', () => {
  getRuntimeConfig().mode = 'local'
  const page = new URL('http://hall.local') as unknown as Location
  expect(socketEndpoint(page, true)).toBe('/')
  setTemporaryHub('10.0.0.7:16161')
  expect(socketEndpoint(page, true)).toBe('ws://10.0.0.7:16161')
  expect(socketEndpoint(page)).toBe('/')
})
