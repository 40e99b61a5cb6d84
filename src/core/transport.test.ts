/*
 * Runs `httpFetch` and `apiSend` against a stubbed `fetch`, to pin down what callers get from a
 * hub that hangs, a lost connection or an odd response body. Stubbed globals and fake timers are
 * undone after each test, so that they don't leak into the next.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { loadRuntimeConfig } from './runtimeConfig'
import { apiSend, httpFetch } from './transport'

/** A hub that accepts a request and never responds. */
const hungHub = (_url: string, { signal }: RequestInit) =>
  new Promise((_, reject) => {
    // The signal comes from `fetchWithResponseLimit`, which aborts it with the timeout's error or
    // the caller's own reason. A slow request has no signal here, so it stays pending.
    signal?.addEventListener('abort', () => reject(signal.reason))
  })

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a request has a timeout, except for slow ones', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', hungHub)
  const outcomes: string[] = []
  const ask = (name: string, options: Parameters<typeof httpFetch>[1]) =>
    httpFetch('/api', options).catch((error: Error) => outcomes.push(`${name}: ${error.message}`))

  void ask('change', { method: 'POST' })
  void ask('slow change', { method: 'POST', slow: true })
  const left = new AbortController()
  void ask('left', { signal: left.signal })
  left.abort(new Error('Nobody waits'))
  await vi.advanceTimersByTimeAsync(600_000)
  // The slow change adds no outcome even after ten times the 60-second limit. `left` comes first,
  // as it fails before the clock moves.
  expect(outcomes).toEqual(['left: Nobody waits', "change: The hub isn't responding"])
})

test.each(['Failed to fetch', 'Load failed', 'NetworkError when attempting to fetch resource.'])(
  'the browser’s message “%s” is replaced by one about the home',
  async (words) => {
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError(words)))
    const failure = await httpFetch('/api/rooms', {}).catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(TypeError)
    expect((failure as Error).message).toBe("The home can't be reached")
  },
)

// "OK" fails to parse, but `apiSend` turns plain text with a status below 300 into null. A leading
// `{` or `<`, or status 502, keeps the error.
test.each([
  ['OK', 200, null],
  ['', 200, null],
  ['{"id":"lamp"}', 200, { id: 'lamp' }],
  ['{"id":', 200, 'Received invalid JSON'],
  ['<p>Sign in to this network</p>', 200, 'Received invalid JSON'],
  ['Bad Gateway', 502, 'Received invalid JSON'],
])('a change that is answered with %j and status %i', async (body, status, outcome) => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(body, { status })))
  await loadRuntimeConfig()
  const request = apiSend('POST', '/devices/lamp')
  if (typeof outcome === 'string') await expect(request).rejects.toThrow(outcome)
  else expect(await request).toEqual(outcome)
})
