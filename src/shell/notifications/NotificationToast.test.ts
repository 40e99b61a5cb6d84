import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTalk } from '@/calls/talks'
import { endSession } from '@/core/session'
import { startRingTone } from '@/media/audio/callTones'
import { setNotificationsMuted } from '../notificationMute'
import { beep, speak } from './alertSounds'
import NotificationToast from './NotificationToast.vue'
import { useNotificationsStore } from './useNotificationsStore'

vi.mock('./alertSounds', async (original) => ({
  ...(await original<typeof import('./alertSounds')>()),
  beep: vi.fn(),
  speak: vi.fn(),
}))

let store: ReturnType<typeof useNotificationsStore>
let toasts: ReturnType<typeof mount>

const titles = () => toasts.findAll('h2').map((title) => title.text())
async function arrive(...payloads: object[]) {
  for (const payload of payloads) store.handleIncomingNotification(payload)
  await nextTick()
  await nextTick()
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  setActivePinia(createPinia())
  store = useNotificationsStore()
  toasts = mount(NotificationToast, { global: { stubs: { transitionGroup: false } } })
})
afterEach(() => {
  toasts.unmount()
  setNotificationsMuted(false)
  vi.clearAllMocks()
})

test('shows no toast for the first notification, and only the newest of several at once', async () => {
  await arrive({ title: 'First' })
  expect(titles()).toEqual([])
  await arrive({ title: 'Second', tts_message: 'Hello' })
  await arrive({ title: 'Third' }, { title: 'Fourth' })
  expect(titles()).toEqual(['Second', 'Fourth'])
  expect(speak).toHaveBeenCalledExactlyOnceWith('Hello', undefined)
  endSession()
  await nextTick()
  expect(titles()).toEqual([])
})

test('always shows critical notifications, and keeps them until they are closed', async () => {
  const critical = { level: 'critical', tts_message: 'Fire' }
  await arrive({ ...critical, title: 'Smoke' })
  await arrive({ ...critical, title: 'Water' }, { ...critical, title: 'Frost' }, { title: 'Post' })
  expect(titles()).toEqual(['Smoke', 'Water', 'Frost', 'Post'])
  expect(beep).toHaveBeenCalledTimes(3)
  expect(speak).toHaveBeenCalledTimes(3)
  await vi.advanceTimersByTimeAsync(3600_000)
  expect(titles()).toEqual(['Smoke', 'Water', 'Frost'])
  await toasts.find('button').trigger('click')
  expect(titles()).toEqual(['Water', 'Frost'])
})

test('always shows warnings and errors, and still shows new ones when the list is full', async () => {
  await arrive({ title: 'Water', level: 'warning' }, { title: 'Door', type: 'device_alert' })
  await arrive({ title: 'Forecast', type: 'error' }, { title: 'Post' })
  expect(titles()).toEqual(['Water', 'Door', 'Forecast', 'Post'])
  expect(beep).toHaveBeenCalledExactlyOnceWith('warning')
  await vi.advanceTimersByTimeAsync(10_000)
  await arrive(...Array.from({ length: 600 }, (_, day) => ({ title: `${day}` })))
  await arrive({ title: 'Still here' })
  expect(titles()).toEqual(['599', 'Still here'])
})

test("always shows notifications of the household's own automations", async () => {
  await arrive({ title: 'Water on the floor', type: 'routine' })
  await arrive({ title: 'Freezer open', type: 'automation' }, { title: 'Post' })
  expect(titles()).toEqual(['Water on the floor', 'Freezer open', 'Post'])
})

test('shows the newest four, and earlier ones again when those are closed', async () => {
  for (let count = 1; count <= 6; count++) await arrive({ title: `${count}`, level: 'critical' })
  expect(titles()).toEqual(['3', '4', '5', '6'])
  expect(toasts.text()).toContain('2 earlier')
  await toasts.findAll('button').at(-1)!.trigger('click')
  expect(titles()).toEqual(['2', '3', '4', '5'])
})

test('shows at most two during a call', async () => {
  const leaveFloor = startTalk(() => {})
  for (let count = 1; count <= 4; count++) await arrive({ title: `${count}`, level: 'critical' })
  expect(titles()).toEqual(['3', '4'])
  leaveFloor()
  await nextTick()
  expect(titles()).toEqual(['1', '2', '3', '4'])
})

test.each([
  [{ level: 'warning' }, 10, 'warning'],
  [{ type: 'device_alert' }, 10, 'warning'],
  [{ level: 'info', type: 'error' }, 10, 'info'],
  [{ type: 'routine' }, 5, 'schedule'],
  [{ type: 'constructor' }, 5, 'notifications'],
])('%o is shown for %i s with the icon %s', async (payload, seconds, icon) => {
  await arrive({ title: 'First' })
  await arrive({ title: 'News', ...payload })
  expect(toasts.find('[data-icon]').attributes('data-icon')).toBe(icon)
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 100)
  expect(titles()).toEqual(['News'])
  await vi.advanceTimersByTimeAsync(100)
  expect(titles()).toEqual([])
})

test('hides all toasts while a call is ringing, and shows them afterwards', async () => {
  for (let count = 1; count <= 5; count++) await arrive({ title: `${count}`, level: 'critical' })
  const stopRinging = startRingTone()
  await arrive({ title: 'Post' })
  expect(toasts.text()).toBe('')
  expect(beep).toHaveBeenCalledTimes(5)
  await vi.advanceTimersByTimeAsync(60_000)
  stopRinging()
  await vi.advanceTimersByTimeAsync(4900)
  expect(titles()).toEqual(['3', '4', '5', 'Post'])
  await vi.advanceTimersByTimeAsync(100)
  expect(titles()).toEqual(['2', '3', '4', '5'])
})

test('shows toasts without a sound when muted', async () => {
  setNotificationsMuted(true)
  await arrive({ title: 'Smoke', level: 'critical', tts_message: 'Fire' })
  expect(titles()).toEqual(['Smoke'])
  expect(beep).not.toHaveBeenCalled()
  expect(speak).not.toHaveBeenCalled()
})
