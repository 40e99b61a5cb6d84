// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { setHubLink } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useSystemStatusStore } from './useSystemStatusStore'

/**
 * One store serves all tests, so its state can carry over from one test to the next.
 */
let status: ReturnType<typeof useSystemStatusStore>

const reads = () => hub.journal.of('GET /devices/status-values').length
const shown = () => status.statusItems.map(({ deviceId }) => deviceId)

/**
 * `initialize` loads everything if the store isn't initialized yet. Otherwise it repeats at most a
 * failed load of the event log.
 */
async function start() {
  await signIn()
  await status.initialize()
}

runHub()
beforeAll(() => {
  status = useSystemStatusStore()
})
beforeEach(start)

test('many value changes lead to a single request', async () => {
  const before = reads()
  // The lamp has no status item, so the first change starts the reload timer and the other nine
  // find it running.
  for (let level = 1; level <= 10; level++) hub.home.setValue('desk-lamp', 'brightness', level)
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before))
  // Another round trip to the hub gives a surplus status request the chance to show up in the
  // count.
  await apiJson('/areas')
  expect(reads()).toBe(before + 1)
})

test('a new alert is loaded from the hub, and a resolved one disappears without a request', async () => {
  const start = reads()
  hub.home.setValue('nursery-window', 'state', true)
  // The store sends two requests: one after the hub's `system_event`, one after the changed value.
  await vi.waitFor(() => expect(reads()).toBe(start + 2))
  await vi.waitFor(() => expect(shown()).toEqual(['nursery-window']))
  expect(status.highestSeverity).toBe('alert')

  const before = reads()
  // The text '0' counts as inactive although it is a truthy string. The item is known, so the
  // store removes it by itself.
  hub.home.setValue('nursery-window', 'state', '0')
  await vi.waitFor(() => expect(shown()).toEqual([]))
  expect(reads()).toBe(before)
})

test("a response that is older than a change doesn't bring a resolved alert back", async () => {
  hub.home.setValue('nursery-window', 'state', true)
  await vi.waitFor(() => expect(shown()).toEqual(['nursery-window']))
  // Prepares an answer that still contains the alert, and holds it back until the alert is
  // resolved.
  hub.faults.fail('GET /devices/status-values', 200, [...status.statusItems])
  const release = hub.faults.hold('GET /devices/status-values')
  const arrived = vi.spyOn(hub.faults, 'take')
  const before = reads()
  // Any system event makes the store load the status, which starts the request that is held.
  hub.hub.emit('system_event', { id: 'late', severity: 'info', message: '', createdAt: '' })
  await vi.waitFor(() => expect(arrived).toHaveBeenCalledWith('GET', '/api/devices/status-values'))
  // The store removes the item and, as a load is running, starts another one. That makes the held
  // answer outdated.
  hub.home.setValue('nursery-window', 'state', false)
  await vi.waitFor(() => expect(shown()).toEqual([]))
  release()
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before))
  await apiJson('/areas')
  expect(shown()).toEqual([])
})

test('the event log loads further pages without gaps or repeats while new events arrive', async () => {
  expect(status.eventLog).toHaveLength(20)
  hub.hub.emit('system_event', { id: 'new', severity: 'info', message: 'New', createdAt: '' })
  await vi.waitFor(() => expect(status.eventLog[0]?.id).toBe('new'))
  // The second call returns at once because the first is still loading. Both together fetch one
  // page.
  await Promise.all([status.loadMoreEvents(), status.loadMoreEvents()])

  const paths = hub.journal.of('GET /events').map(({ path }) => path)
  // The offset is the length of the list: 20 loaded events and the live one.
  expect(paths.at(-1)).toContain('limit=20&offset=21')
  const ids = status.eventLog.map(({ id }) => id)
  expect(new Set(ids).size).toBe(ids.length)
  expect(ids).toHaveLength(41)

  // 41 events and 70 new ones would make 111, so the live limit of 100 cuts off the oldest.
  for (let count = 0; count < 70; count++) {
    hub.hub.emit('system_event', {
      id: `more-${count}`,
      severity: 'info',
      message: '',
      createdAt: '',
    })
  }
  await vi.waitFor(() => expect(status.eventLog[0]?.id).toBe('more-69'))
  expect(status.eventLog).toHaveLength(100)
})

test('loads again after a reconnect if the first request failed, and is empty after sign-out', async () => {
  // Signing out resets `initialized`, so that `start` really loads again.
  useAuthStore().logout()
  hub.home.setValue('utility-leak', 'state', true)
  hub.faults.fail('GET /devices/status-values', 500, {}, 100)
  // Resolves in spite of the failure, because `fetchStatusValues` catches it and stores the
  // reason.
  await start()
  expect(shown()).toEqual([])
  hub.faults.clear()
  // The lost connection leads to a new connect, and the store loads everything after each one.
  hub.dropSockets()
  await vi.waitFor(() => expect(status.highestSeverity).toBe('error'))

  useAuthStore().logout()
  expect([status.totalCount, status.eventLog.length, status.initialized]).toEqual([0, 0, false])
})

test("reports an error instead of an empty status if the hub can't be read", async () => {
  // A successful but empty answer means that nothing needs attention, so no error is expected.
  hub.faults.fail('GET /devices/status-values', 200, [], 99)
  await status.fetchStatusValues()
  await vi.waitFor(() => expect([status.totalCount, status.statusError]).toEqual([0, '']))
  hub.faults.clear()
  hub.faults.fail('GET /devices/status-values', 500, { error: 'The disk is full' }, 99)
  await status.fetchStatusValues()
  await vi.waitFor(() => expect(status.statusError).toBe('The disk is full'))
  hub.faults.fail('GET /events', 500, { error: 'The disk is full' })
  await status.fetchEvents()
  expect(status.eventsError).toBe('The disk is full')
  // The store is already initialized, so this loads just the event log again, and the success
  // clears the error.
  await status.initialize()
  expect(status.eventsError).toBe('')
})

test('reports after five seconds without a connection that the home can’t be reached', async () => {
  // Replace the timers before the link goes down, so that the five-second delay starts on the fake
  // clock.
  vi.useFakeTimers()
  setHubLink('socket', false)
  // Lets Vue's watchers see the lost link before the clock moves.
  await nextTick()
  vi.advanceTimersByTime(4999)
  expect(status.statusError).toBe('')
  vi.advanceTimersByTime(1)
  expect(status.statusError).toBe("The home can't be reached")
  vi.useRealTimers()
  setHubLink('socket', true)
  await vi.waitFor(() => expect(status.statusError).toBe(''))
})
