/*
 * Checks, with a fake clock and a stubbed `fetch`, that a reconnect turns the health from
 * `no-producer` to `ok` and reconnects the player exactly once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useStreamHealth } from './useStreamHealth'

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  await loadRuntimeConfig()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test("reconnecting restarts the stream, even if the hub's response is empty", async () => {
  const producers: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.endsWith('/status')) return Response.json({ registered: true, producers })
    producers.push('rtsp://gate')
    return new Response()
  })
  const reconnectPlayer = vi.fn()
  const scope = effectScope()
  const { health, reconnect } = scope.run(() => useStreamHealth('gate', reconnectPlayer))!
  await vi.advanceTimersByTimeAsync(10)
  expect(health.value).toBe('no-producer')

  // Not awaited, because `reconnect` waits 800 ms on the fake clock, which has to be advanced
  // meanwhile. The 1000 ms end before the next ten-second check, so `ok` comes from the check
  // within `reconnect`.
  void reconnect()
  await vi.advanceTimersByTimeAsync(1000)
  expect(reconnectPlayer).toHaveBeenCalledOnce()
  expect(health.value).toBe('ok')
  scope.stop()
})
