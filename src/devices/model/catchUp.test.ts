/*
 * Plays through interruptions of the socket with a store whose requests for devices stay open
 * until a test answers them. `reconnect` makes the store ask again, `answer` settles the oldest
 * request and lets the collected changes appear, and `door` reads the result. The order of these
 * calls decides which response is outdated.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent, setHubLink } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { useEntitiesStore } from './useEntitiesStore'

/*
 * Tests that the app loads the values that changed while the connection was down. Each test decides
 * when the hub responds.
 */

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

/**
 * The open requests for devices, oldest first. Its length tells how many are running.
 */
let answers: ((door: string | null) => void)[]
let store: ReturnType<typeof useEntitiesStore>

/**
 * Responds to the oldest request for devices. `door` is the state of the door in the response, or
 * null if the response gets lost.
 */
async function answer(door: string | null) {
  answers.shift()!(door)
  await flushPromises()
  // Changes are collected for up to 250 ms before they are shown.
  vi.advanceTimersByTime(250)
}

const door = () => store.getDevice('door')?.deviceValues?.[0]?.currentValue

function reconnect() {
  setHubLink('socket', false)
  setHubLink('socket', true)
  return flushPromises()
}

// The first answer completes the initial load. The first connection then causes a second request,
// which must be answered too, so that each test starts with no open request.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  answers = []
  vi.mocked(apiJson).mockImplementation((path) => {
    // Other lists are answered at once, so that only the requests for devices determine the order
    // of events.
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

test('values that changed during a short interruption are loaded at once', async () => {
  await reconnect()
  await answer('open')
  expect(door()).toBe('open')
})

// The second interruption makes the running request outdated, so another follows its answer. The
// event arrives while that one is open, and its `closed` must not replace the newer `open`.
test('a response that is older than the last interruption or event changes nothing', async () => {
  await reconnect()
  await reconnect()
  await answer('closed')
  dispatchHubEvent('device_value_changed', { deviceId: 'door', valueKey: 'state', value: 'open' })
  await answer('closed')
  expect(door()).toBe('open')
})

// The refresh was requested before the interruption, so its `closed` may be outdated. A second
// request must follow it and bring `open`.
test('if the home was loading during an interruption, the missed values are loaded afterwards', async () => {
  void store.refresh()
  await reconnect()
  await answer('closed')
  await answer('open')
  expect(door()).toBe('open')
  expect(store.loading).toBe(false)
})

// However many interruptions occur during a request, one more request follows it: the length goes
// from 1 to 1 to 0.
test('after several interruptions only one request for devices runs at a time, and each response is shown', async () => {
  for (let i = 0; i < 4; i++) await reconnect()
  expect(answers).toHaveLength(1)
  await answer('open')
  expect(door()).toBe('open')
  expect(answers).toHaveLength(1)
  await answer('closed')
  expect(door()).toBe('closed')
  expect(answers).toHaveLength(0)
})

test('a request whose response got lost is repeated soon', async () => {
  await reconnect()
  await answer(null)
  // The pause before the repetition must fit into these ten seconds, otherwise `answer` finds no
  // request to settle.
  vi.advanceTimersByTime(10_000)
  await answer('open')
  expect(door()).toBe('open')
})
