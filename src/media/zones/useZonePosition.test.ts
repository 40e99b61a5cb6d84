/*
 * Checks with a fake clock that a zone's position follows the hub's reports and grows between them
 * only during playback. Events go through `dispatchHubEvent`, so the store behind
 * `useZonePosition` is tested too.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { useZonePosition } from './useZonePosition'

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('the position advances while the zone plays, and other events don’t reset it', () => {
  // `useNow` runs an interval. The scope lets it run outside a component, and `scope.stop()` ends
  // it.
  const scope = effectScope()
  const position = scope.run(() => useZonePosition(() => 'attic'))!
  expect(position.value).toBe(0)

  const reportState = (state: string, positionMs: number) =>
    dispatchHubEvent('audio:zone:state', { zoneId: 'attic', state, positionMs })
  reportState('PLAYING', 10_000)
  vi.advanceTimersByTime(3000)
  // 10,000 ms reported plus 3000 ms elapsed gives 13 seconds.
  expect(position.value).toBe(13)
  dispatchHubEvent('audio:zone:queue', { zoneId: 'attic', queue: { items: [] } })
  expect(position.value).toBe(13)

  // The hub reports the position 0 twice. The second report must set the position back to 0,
  // although the reported value hasn't changed.
  reportState('PLAYING', 0)
  vi.advanceTimersByTime(2000)
  reportState('PLAYING', 0)
  expect(position.value).toBe(0)
  reportState('PAUSED', 5000)
  vi.advanceTimersByTime(9000)
  // While paused, the 9 seconds aren't added: 5000 ms stays 5.
  expect(position.value).toBe(5)
  scope.stop()
})
