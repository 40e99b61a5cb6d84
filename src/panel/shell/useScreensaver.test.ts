/*
 * Checks when `useScreensaver` lets a panel fall asleep and what it reports to the hub. Fake
 * timers stand in for the idle time, and hub events deliver the settings. Each test gets its own
 * scope and store, but the sleep state in the tab's storage outlives both, so the scope has to be
 * stopped after each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useIntercomStore } from '@/calls/doorphone/useIntercomStore'
import { startTalk } from '@/calls/talks'
import { dispatchHubEvent } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { startRingTone } from '@/media/audio/callTones'
import { isPageCovered } from '@/ui/useIsVisible'
import { useScreensaver } from './useScreensaver'

const MINUTE = 60_000
let scope: EffectScope
beforeEach(() => {
  scope = effectScope()
  vi.useFakeTimers()
  setActivePinia(createPinia())
  Object.assign(useTouchPanelStore(), { isPanelMode: true, panelId: 'hall' })
})
afterEach(() => {
  // Disposal also removes the stored sleep state. Otherwise the next test would begin with a
  // sleeping panel.
  scope.stop()
  vi.useRealTimers()
})

test('a panel falls asleep after the time in its settings, and reports that again after a reconnect', async () => {
  const send = vi.spyOn(useSocketStore(), 'emit').mockReturnValue(true)
  const sleepReports = () => send.mock.calls.filter(([event]) => event === 'touch:sleeping')
  const registerWithTimeout = (screensaverTimeout: number) =>
    dispatchHubEvent('touch:registered', { panel: { id: 'hall', config: { screensaverTimeout } } })
  const { isAsleep } = scope.run(useScreensaver)!

  // The timer for the default timeout is already running. The hub's setting "never" (0) stops it.
  registerWithTimeout(0)
  // The default of 60 seconds would have run out long before these ten minutes end.
  await vi.advanceTimersByTimeAsync(10 * MINUTE)
  expect(isAsleep.value).toBe(false)
  // The new timeout restarts the timer: 120 seconds are the two minutes that follow.
  registerWithTimeout(120)
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect([isAsleep.value, isPageCovered.value]).toEqual([true, true])
  expect(sleepReports()).toHaveLength(1)

  // The timeout is the same as before, so its watcher stays quiet. The second report comes from
  // the handler for the registration alone.
  registerWithTimeout(120)
  expect(sleepReports()[1]).toEqual(['touch:sleeping', { panelId: 'hall', sleeping: true }])

  // A second `useScreensaver` stands for a reload of the page: the panel is still asleep.
  expect(effectScope().run(useScreensaver)!.isAsleep.value).toBe(true)
})

test('a panel doesn’t fall asleep during a call, while somebody is at the door, or while an alarm is ringing', async () => {
  const { isAsleep } = scope.run(useScreensaver)!
  // Each of these functions begins one reason to stay awake and returns the function that ends it.
  const intercom = useIntercomStore()
  const talk = () => startTalk(() => {})
  const watchDoor = () => {
    intercom.calls = [{ id: 'call', status: 'active' }] as typeof intercom.calls
    return () => (intercom.calls = [])
  }
  const alarms = useAlarmsStore()
  const ring = () => {
    alarms.ringingAlarm = { alarmId: 'school' } as typeof alarms.ringingAlarm
    return () => (alarms.ringingAlarm = null)
  }
  // Stop one millisecond before the default timeout, so that the first reason has to cancel a
  // timer that is about to fire.
  await vi.advanceTimersByTimeAsync(MINUTE - 1)
  for (const begin of [startRingTone, talk, watchDoor, ring]) {
    const end = begin()
    // From the second round on, the panel is asleep at this point, so the reason also has to wake
    // it.
    await vi.advanceTimersByTimeAsync(10 * MINUTE)
    expect(isAsleep.value).toBe(false)
    end()
    // The end of the reason starts a full new minute.
    await vi.advanceTimersByTimeAsync(MINUTE)
    expect(isAsleep.value).toBe(true)
  }
})
