/*
 * Checks the text that `LastUpdated` shows for a device's newest report: only the time on the same
 * day, date and time otherwise, and nothing without a report. The clock is faked, so the expected
 * texts can be computed exactly.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { normalizeDevice } from '@/devices/model/normalizers'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import LastUpdated from './LastUpdated.vue'

beforeEach(() => {
  // Ten minutes before midnight, so that a test can cross into the next day.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 23, 50) })
  setActivePinia(createPinia())
})
afterEach(() => {
  vi.useRealTimers()
})

test('the time of the last report includes the date if it wasn’t today', async () => {
  const reportTime = new Date(2026, 1, 20, 8, 15)
  const values = [
    { valueKey: 'battery', value: 3, lastUpdated: new Date(2026, 1, 19).toISOString() },
    { valueKey: 'state', value: false, lastUpdated: reportTime.toISOString() },
    { valueKey: 'alarm', value: null, lastUpdated: null },
  ]
  useEntitiesStore().addDevice(normalizeDevice({ id: 'leak', values }))
  const foot = mount(LastUpdated, { props: { device: useEntitiesStore().getDevice('leak')! } })
  expect(foot.text()).toBe(`Last updated: ${reportTime.toLocaleString()}`)

  // A report counts even if the value hasn't changed.
  const now = new Date()
  // The fake clock stands still between reading `now` and this event, so both have the same time.
  dispatchHubEvent('device_value_changed', { deviceId: 'leak', valueKey: 'state', value: false })
  await nextTick()
  expect(foot.text()).toBe(`Last updated: ${now.toLocaleTimeString()}`)

  // 23:50 plus 15 minutes is 00:05 on the next day, so the same report now needs its date.
  vi.advanceTimersByTime(15 * 60_000)
  await nextTick()
  expect(foot.text()).toBe(`Last updated: ${now.toLocaleString()}`)
  foot.unmount()
})

test('a device that has never reported shows no time', () => {
  const device = normalizeDevice({ id: 'new', values: [{ valueKey: 'state' }] })
  const foot = mount(LastUpdated, { props: { device } })
  expect(foot.text()).toBe('')
  foot.unmount()
})
