// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { useTimersStore } from '@/automation/timekeeping/useTimersStore'
import { apiSend } from '@/core/transport'
import { runHub, signIn } from '../../tests/storeHub'
import { useNotificationsStore } from './notifications/useNotificationsStore'
import { useHousehold } from './useHousehold'

runHub()

test('opening the drawer again loads what changed on other devices', async () => {
  await signIn()
  const notifications = useNotificationsStore()
  const household = useHousehold()
  // The stores are still empty, so this takes the branches that fetch. `load` doesn't return a
  // promise, hence the polling below.
  household.load()
  await vi.waitFor(() => {
    expect(household.enabledAlarms.value).toBeGreaterThan(0)
    expect(household.runningTimers.value).toBe(1)
    expect(notifications.unreadCount).toBeGreaterThan(0)
  })
  const before = household.enabledAlarms.value
  // These requests go straight to the hub, past the stores, as if another device had sent them.
  const body = { label: 'Cake', sound: 'bell', duration: 2400 }
  const { id } = (await apiSend<{ id: string }>('POST', '/timers', body))!
  await apiSend('PATCH', `/timers/${id}/start`)
  await apiSend('PATCH', '/alarms/school-days/toggle')
  await apiSend('PUT', '/notifications/read-all')

  // Now that alarms and timers are loaded, `load` rereads them instead of fetching them.
  household.load()
  await vi.waitFor(() => {
    expect(household.runningTimers.value).toBe(2)
    // The toggle raises or lowers the count, depending on whether the alarm was on, so the test
    // only asks for a difference.
    expect(household.enabledAlarms.value).not.toBe(before)
    expect(notifications.unreadCount).toBe(0)
  })
  expect(useTimersStore().loading).toBe(false)
})
