import { afterEach, expect, test, vi } from 'vitest'
import { httpFetch } from './transport'

/** A hub that accepts a request and never responds. */
const hungHub = (_url: string, { signal }: RequestInit) =>
  new Promise((_, reject) => {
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
