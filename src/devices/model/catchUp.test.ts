import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent, setHubLink } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { useEntitiesStore } from './useEntitiesStore'

/*
 * Tests how values are loaded that changed while the connection was down. Each test decides when
 * the hub responds.
 */

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

let answers: ((door: string | null) => void)[]
let store: ReturnType<typeof useEntitiesStore>

/**
 * Responds to the oldest request for devices with this state of the door. With null, the response
 * gets lost.
 */
async function answer(door: string | null) {
  answers.shift()!(door)
  await flushPromises()
  // Changes that arrive shortly after each other are shown together.
  vi.advanceTimersByTime(250)
}

const door = () => store.getDevice('door')?.deviceValues?.[0]?.currentValue

function drop() {
  setHubLink('socket', false)
  setHubLink('socket', true)
  return flushPromises()
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  answers = []
  vi.mocked(apiJson).mockImplementation((path) => {
    if (path !== '/devices') return Promise.resolve([])
    return new Promise((resolve, reject) =>
      answers.push((value) =>
        value
          ? resolve([{ id: 'door', values: [{ valueKey: 'state', value }] }])
          : reject(new Error('Lost')),
      ),
    )
  })
  setActivePinia(createPinia())
  store = useEntitiesStore()
  void store.initialize()
  await answer('closed')
  setHubLink('socket', true)
  await flushPromises()
  await answer('closed')
})

afterEach(() => {
  store.$dispose()
  vi.useRealTimers()
})

test('what changed during a short drop is read at once', async () => {
  await drop()
  await answer('open')
  expect(door()).toBe('open')
})

test('an answer that was overtaken by the next drop and by an event changes nothing', async () => {
  await drop()
  await drop()
  await answer('closed')
  dispatchHubEvent('device_value_changed', { deviceId: 'door', valueKey: 'state', value: 'open' })
  await answer('closed')
  expect(door()).toBe('open')
})

test('a home that was being read during the drop is caught up with', async () => {
  void store.refresh()
  await drop()
  await answer('closed')
  await answer('open')
  expect(door()).toBe('open')
  expect(store.loading).toBe(false)
})

test('however often the line drops, the devices are on their way once, and each answer is shown', async () => {
  for (let i = 0; i < 4; i++) await drop()
  expect(answers).toHaveLength(1)
  await answer('open')
  expect(door()).toBe('open')
  expect(answers).toHaveLength(1)
  await answer('closed')
  expect(door()).toBe('closed')
  expect(answers).toHaveLength(0)
})

test('an answer that got lost is asked for again soon', async () => {
  await drop()
  await answer(null)
  vi.advanceTimersByTime(10_000)
  await answer('open')
  expect(door()).toBe('open')
})
