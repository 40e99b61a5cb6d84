/*
 * Runs the energy page's logic without a component, with fake timers and a replaced `apiJson`.
 * Each test starts it in an effect scope, moves the clock, and then checks which paths were
 * requested. The log of paths and the set of failing paths are shared by the tests, so they are
 * cleared before each one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEnergyPage } from './useEnergyPage'

const requestedPaths: string[] = []
const failingPaths = new Set<string>()

vi.mock(import('@/core/transport'), async (original) => ({
  ...(await original()),
  // A path is logged before it fails, so failed requests are counted too. `geminiEnabled` is true
  // because suggestions are loaded only then.
  apiJson: async <T>(path: string) => {
    requestedPaths.push(path)
    if (failingPaths.has(path)) throw new Error('Out of order')
    const isRecord = /config|overview|period=day/.test(path)
    return (isRecord ? { geminiEnabled: true } : []) as T
  },
}))

/**
 * The async variant also lets pending promises settle, so 0 minutes is enough to finish the first
 * requests.
 */
const advanceMinutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)
/**
 * Empties the whole log, so each call counts only what was requested since the previous one. Check
 * other paths before calling it.
 */
const countRequests = (path: string) =>
  requestedPaths.splice(0).filter((item) => item === path).length

function setVisibility(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

beforeEach(() => {
  // Start at noon, because new suggestions are loaded at midnight.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 12) })
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  setVisibility('visible')
  requestedPaths.length = 0
  failingPaths.clear()
})
afterEach(() => vi.useRealTimers())

test('data is loaded only while the page is visible', async () => {
  const scope = effectScope()
  scope.run(useEnergyPage)
  await advanceMinutes(0)
  expect(countRequests('/energy/overview')).toBe(1)
  await advanceMinutes(5)
  // One request every 30 seconds makes 10 in 5 minutes.
  expect(countRequests('/energy/overview')).toBe(10)
  await advanceMinutes(5)
  // Other users may have changed the schedules, so they are loaded again.
  expect(requestedPaths).toContain('/energy/schedules')
  expect(countRequests('/energy/summary?period=day')).toBe(1)

  setVisibility('hidden')
  await advanceMinutes(60)
  expect(requestedPaths).toEqual([])
  setVisibility('visible')
  await advanceMinutes(0)
  expect(countRequests('/energy/summary?period=day')).toBe(1)
  scope.stop()
  await advanceMinutes(60)
  expect(requestedPaths).toEqual([])
})

test('a failure is shown, and a retry loads only the parts that failed', async () => {
  const scope = effectScope()
  failingPaths.add('/energy/prices').add('/energy/summary?period=week')
  const { range, readState } = scope.run(useEnergyPage)!
  // The watcher runs later, so the week is requested only once the clock is advanced below.
  range.value = 'week'
  await advanceMinutes(0)
  expect(readState.loadError).toBe('Out of order')
  requestedPaths.length = 0
  failingPaths.clear()
  await readState.reload()
  expect(requestedPaths.sort()).toEqual(['/energy/prices', '/energy/summary?period=week'])
  expect(readState.loadError).toBe('')

  // A failure is ignored if the user has chosen another period in the meantime.
  failingPaths.add('/energy/summary?period=year')
  range.value = 'year'
  // Lets the watcher start the request for the year before the range changes again. Otherwise that
  // request would never be sent.
  await Promise.resolve()
  range.value = 'day'
  await advanceMinutes(0)
  expect(readState.loadError).toBe('')
  scope.stop()
})

test('suggestions are loaded again when a new day begins', async () => {
  vi.setSystemTime(new Date(2026, 2, 5, 23, 50))
  const scope = effectScope()
  scope.run(useEnergyPage)
  await advanceMinutes(5)
  expect(countRequests('/energy/optimization')).toBe(1)
  // The clock goes from 23:55 to 0:05, so the date changes once.
  await advanceMinutes(10)
  expect(countRequests('/energy/optimization')).toBe(1)
  await advanceMinutes(60)
  expect(countRequests('/energy/optimization')).toBe(0)
  scope.stop()
})
