import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEnergyPage } from './useEnergyPage'

const asked: string[] = []
const broken = new Set<string>()

vi.mock(import('@/core/transport'), async (original) => ({
  ...(await original()),
  apiJson: async <T>(path: string) => {
    asked.push(path)
    if (broken.has(path)) throw new Error('Out of order')
    const isRecord = /config|overview|period=day/.test(path)
    return (isRecord ? { geminiEnabled: true } : []) as T
  },
}))

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)
const askedFor = (path: string) => asked.splice(0).filter((item) => item === path).length

function look(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  look('visible')
  asked.length = 0
  broken.clear()
})
afterEach(() => vi.useRealTimers())

test('data is loaded only while the page is visible', async () => {
  const scope = effectScope()
  scope.run(useEnergyPage)
  await minutes(0)
  expect(askedFor('/energy/overview')).toBe(1)
  await minutes(5)
  expect(askedFor('/energy/overview')).toBe(10)
  await minutes(5)
  // Other users may have changed the schedules, so they are loaded again.
  expect(asked).toContain('/energy/schedules')
  expect(askedFor('/energy/summary?period=day')).toBe(1)

  look('hidden')
  await minutes(60)
  expect(asked).toEqual([])
  look('visible')
  await minutes(0)
  expect(askedFor('/energy/summary?period=day')).toBe(1)
  scope.stop()
  await minutes(60)
  expect(asked).toEqual([])
})

test('a failure is shown, and a retry loads only the parts that failed', async () => {
  const scope = effectScope()
  broken.add('/energy/prices').add('/energy/summary?period=week')
  const { range, readState } = scope.run(useEnergyPage)!
  range.value = 'week'
  await minutes(0)
  expect(readState.loadError).toBe('Out of order')
  asked.length = 0
  broken.clear()
  await readState.reload()
  expect(asked.sort()).toEqual(['/energy/prices', '/energy/summary?period=week'])
  expect(readState.loadError).toBe('')

  // A failure is ignored if the user has chosen another period in the meantime.
  broken.add('/energy/summary?period=year')
  range.value = 'year'
  await Promise.resolve()
  range.value = 'day'
  await minutes(0)
  expect(readState.loadError).toBe('')
  scope.stop()
})

test('suggestions are loaded again when a new day begins', async () => {
  vi.setSystemTime(new Date(2026, 2, 5, 23, 50))
  const scope = effectScope()
  scope.run(useEnergyPage)
  await minutes(5)
  expect(askedFor('/energy/optimization')).toBe(1)
  await minutes(10)
  expect(askedFor('/energy/optimization')).toBe(1)
  await minutes(60)
  expect(askedFor('/energy/optimization')).toBe(0)
  scope.stop()
})
