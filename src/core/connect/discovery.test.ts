/*
 * Tests the search for hubs with a stubbed `fetch`, fake timers and a stubbed phone or desktop
 * shell. A test fills `answers` with the addresses that respond, starts a search, and lets the
 * fake clock run until each pending probe has been answered or aborted. `asked` records the
 * requested hosts, so the tests can also check which addresses were tried and how many at once.
 * Both are reset before each test, and the stubbed globals are removed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnnouncedService } from '../shells'
import { discoverHubs, probeHub } from './discovery'

/** The responses by address. All other addresses don't respond. */
let answers: Record<string, () => Response>
/**
 * Hosts in the order in which they were requested, including those that never respond.
 */
const asked: string[] = []

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  answers = {}
  asked.length = 0
  // An address without an answer stays pending until the caller's signal aborts it. That way, the
  // timeouts of the code under test decide when a probe ends.
  vi.stubGlobal('fetch', (url: string, { signal }: RequestInit) => {
    // `host` includes the port unless it is the default one of the protocol, so the keys of
    // `answers` need it, too.
    const { host } = new URL(url)
    asked.push(host)
    return new Promise((resolve, reject) => {
      // Each request calls the function for a fresh `Response`, because a body can be read only
      // once.
      if (answers[host]) resolve(answers[host]())
      else signal!.addEventListener('abort', () => reject(new Error('aborted')))
    })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Without `announced`, the shell has no `ZeroConf` plugin, which is different from an empty list:
 * then the plugin exists, but hears nothing.
 */
function inPhoneShell(announced?: (AnnouncedService & { action?: string })[]) {
  // The rejection checks that a failed `unwatch` doesn't spoil a search that has already found its
  // hubs.
  const unwatch = vi.fn(() => Promise.reject(new Error('gone already')))
  const watch = (_: object, hear: (event: object) => void) => {
    // The events arrive during the call of `watch`, so announced hubs are added before any that
    // were found by probing.
    announced?.forEach(({ action = 'resolved', ...service }) => hear({ action, service }))
    return Promise.resolve('id')
  }
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => true,
    Plugins: announced ? { ZeroConf: { watch, unwatch } } : {},
  })
  return { unwatch }
}

async function search() {
  const started = Date.now()
  const searching = discoverHubs()
  // The timers must run between the start of the search and the await of its result. Otherwise the
  // fake clock stands still and the search never ends.
  await vi.runAllTimersAsync()
  return { found: await searching, took: Date.now() - started }
}

test('a phone finds hubs by mDNS and by trying addresses, and lists each once', async () => {
  const { unwatch } = inPhoneShell([
    { ipv4Addresses: ['192.168.1.40'], port: 16161, txtRecord: { name: 'Home', hubId: 'h1' } },
    { ipv4Addresses: [], hostname: 'cabin.local' },
    { action: 'removed', ipv4Addresses: ['192.168.1.41'] },
    {},
  ])
  // This hub is also announced as "Home". The first entry for an id is kept, so this name must not
  // appear.
  answers['192.168.1.40:16161'] = () => Response.json({ name: 'Other words' })
  // The id keeps the port that was probed, 16161, while `port` becomes the number 8080 from the
  // response.
  answers['10.0.2.9:16161'] = () => Response.json({ port: '8080', version: '4.2.0' })
  answers['10.0.2.10:16161'] = () => new Response('<html>')
  answers['10.0.2.11:16161'] = () => new Response('{}', { status: 404 })
  const { found } = await search()
  expect(found).toMatchObject([
    { id: '192.168.1.40:16161', name: 'Home', hubId: 'h1' },
    { id: 'cabin.local:16161', name: 'ZediRaro (cabin.local)' },
    { id: '10.0.2.9:16161', name: 'ZediRaro (10.0.2.9)', port: 8080, version: '4.2.0' },
  ])
  expect(unwatch).toHaveBeenCalledOnce()
  expect(new Set(asked).size).toBe(4 * 254)
})

test('each address has the full time to respond, and the search ends', async () => {
  // A browser opens only about 256 connections at a time. Further requests would reach their
  // timeout before they are sent.
  inPhoneShell([])
  vi.stubGlobal('location', { hostname: '172.16.5.20' })
  const searching = discoverHubs()
  // Advancing by 0 ms lets the first probes go out without any of them timing out.
  await vi.advanceTimersByTimeAsync(0)
  expect(asked.length).toBeLessThanOrEqual(254)
  await vi.runAllTimersAsync()
  expect(await searching).toEqual([])
  // The page's own net, 172.16.5, is added to the four usual ones. Five rounds of 800 ms take 4000
  // ms, which fits in the search limit of 5000 ms.
  expect(new Set(asked).size).toBe(5 * 254)
})

test('without mDNS, hubs are found by trying addresses', async () => {
  inPhoneShell()
  answers['192.168.0.3:16161'] = () => Response.json({})
  expect((await search()).found).toMatchObject([{ id: '192.168.0.3:16161' }])
})

test('a browser doesn’t search for hubs, and the desktop app searches itself', async () => {
  expect((await search()).found).toEqual([])
  const discoverLocalHubs = vi.fn().mockResolvedValueOnce([{ ip: '10.0.0.7', port: '80' }])
  vi.stubGlobal('electronAPI', { discoverLocalHubs })
  expect((await search()).found).toMatchObject([
    { id: '10.0.0.7:80', name: 'ZediRaro (10.0.0.7)', port: 80 },
  ])
  discoverLocalHubs.mockRejectedValueOnce(new Error('busy'))
  // A failing desktop bridge gives an empty list, not a rejected promise.
  expect((await search()).found).toEqual([])
  expect(asked).toEqual([])
})

test('a typed address is tried for three seconds, and refused if it contains more than an address', async () => {
  const asking = probeHub('192.168.1.7')
  await vi.advanceTimersByTimeAsync(3000)
  expect(await asking).toBeNull()
  // The address is refused before any request is sent, so `asked` contains only the first one.
  expect(await probeHub('hub.example/steal?', 80)).toBeNull()
  expect(asked).toEqual(['192.168.1.7:16161'])
})
