import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { startHub, type RunningHub } from '../hub/server'

/** The hub of the test file that called `runHub`. */
export let hub: RunningHub

/**
 * Starts a hub for the store tests of one file, which needs `// @vitest-environment node`. The home
 * keeps its data from test to test, but the session, simulated failures and recorded requests are
 * cleared after each one.
 */
export function runHub() {
  beforeAll(async () => {
    for (const level of ['log', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockReturnValue()
    }
    hub = await startHub({ simulateActivity: false })
    vi.stubGlobal('window', globalThis)
    vi.stubGlobal('location', new URL(hub.url))
    setActivePinia(createPinia())
    await loadRuntimeConfig()
    setActiveHub('localhost', hub.port)
  })
  afterEach(() => {
    useAuthStore().logout()
    hub.faults.clear()
    hub.journal.clear()
  })
  afterAll(() => hub.stop())
}

export async function signIn(email = 'anna@home.example') {
  expect(await useAuthStore().login(email, 'sunflower')).toBe(true)
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(true))
}
