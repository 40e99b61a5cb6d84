import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { startHub, type RunningHub } from '../hub/server'

/** The hub of the test file that called `runHub`. */
export let hub: RunningHub

/**
 * A hub for the stores of one test file, which runs in Node: `// @vitest-environment node`. The home
 * lives on from test to test; who was signed in, and how the hub was to misbehave, doesn't.
 */
export function runHub() {
  beforeAll(async () => {
    for (const level of ['log', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockReturnValue()
    }
    hub = await startHub({ drift: false })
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
