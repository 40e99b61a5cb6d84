/*
 * Checks the clock, device and status cards, and two settings forms, by mounting each with a plain
 * `config`. Timers and the system time are faked, so a test decides when time passes. The device
 * cards read a new entities store for each test, and the status card gets its counts as a prop but
 * the hub's link state from a shared module. The form tests read the form's internal copy of the
 * settings.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { setHubLink } from '@/core/hubEvents'
import { normalizeDevice, normalizeRoom } from '@/devices/model/normalizers'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import DeviceButtonCard from './DeviceButtonCard.vue'
import DeviceControlCard from './DeviceControlCard.vue'
import DeviceIconConfig from './DeviceIconConfig.vue'
import StatusCard from './StatusCard.vue'
import TimeCard from './TimeCard.vue'
import TimeConfig from './TimeConfig.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn(async () => []) }))

beforeEach(() => {
  // The time has no zone, so it is local time, and the expected texts hold in any time zone.
  vi.useFakeTimers({ now: new Date('2026-03-03T00:30:09') })
  setActivePinia(createPinia())
})
afterEach(() => vi.useRealTimers())

const show = (card: Component, config: object, more: object = {}) =>
  mount(card, { props: { widget: {}, config, ...more } })

// Half past midnight tells the formats apart: `12h` must give 12:30, not 0:30. The unknown value
// `12H` is shown in the 24-hour format.
test.each([
  [{}, '00:30Tue 3 March'],
  [{ format: '12h', showDate: false }, '12:30 AM'],
  [{ format: '12H', showSeconds: true, showDate: false }, '00:30:09'],
])('a clock with the settings %j shows %j', (config, text) => {
  expect(show(TimeCard, config).text()).toBe(text)
})

test('a clock counts the seconds as soon as they are switched on', async () => {
  const clock = show(TimeCard, { showDate: false })
  // The time moves from 00:30:09 to 00:30:14 while the seconds are hidden. One more second after
  // the change must give 00:30:15, so the clock can't wait for the next full minute.
  await vi.advanceTimersByTimeAsync(5000)
  await clock.setProps({ config: { showDate: false, showSeconds: true } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(clock.text()).toBe('00:30:15')
})

test('the clock shows the current time at once when a tablet wakes up', async () => {
  const clock = show(TimeCard, { showDate: false })
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  // The first round hides the page and then sets the time to 06:45, so the event of the second
  // round already finds the new time. No timer is advanced in between, so only `visibilitychange`
  // can update the clock.
  for (const state of ['hidden', 'visible'] as const) {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
    await flushPromises()
    vi.setSystemTime(new Date('2026-03-03T06:45'))
  }
  visibility.mockRestore()
  expect(clock.text()).toBe('06:45')
})

test('for a deleted device, a button card shows nothing and a control card shows a placeholder', async () => {
  const entities = useEntitiesStore()
  entities.loaded = true
  entities.addRoom(normalizeRoom({ id: 'hall', roomName: 'Hall' }))
  const lamp = { id: 'lamp', deviceName: 'Lamp', roomId: 'hall', deviceType: 'switch' }
  entities.addDevice(normalizeDevice(lamp))
  const button = show(DeviceButtonCard, { id: 'lamp' })
  const control = show(DeviceControlCard, { id: 'lamp' })
  // Parts of a card may be imported on demand, so their modules must have arrived before the texts
  // are read.
  await vi.dynamicImportSettled()
  await flushPromises()
  expect(button.text()).toContain('Lamp')
  expect(control.find('header').text()).toMatch(/^Lamp\s+· Hall$/)
  entities.removeDevice('lamp')
  await flushPromises()
  expect(button.text()).toBe('')
  expect(control.text()).toContain('No device selected')
  // A card without a chosen device shows the placeholder, unlike a button card whose device was
  // deleted.
  expect(show(DeviceButtonCard, {}).text()).toContain('No device selected')
})

test('the status card shows the number of devices, and whether the hub is online', async () => {
  const dashboardData = { devices: [1, 2, 3], rooms: [1], integrations: [] }
  const card = show(StatusCard, { showRoomCount: false }, { dashboardData })
  // The one room isn't counted in the text because `showRoomCount` is false.
  expect(card.text()).toBe('System Hub OfflineDevices3')
  setHubLink('socket', true)
  await flushPromises()
  expect(card.text()).toContain('Hub Online')
})

test('a settings form edits a copy, and keeps settings that it does not know', async () => {
  const config = { id: 'lamp', col: 3, order: { of: 'another kind' } }
  const form = mount(DeviceIconConfig, { props: { config } })
  // The type of a mounted component doesn't include `localConfig`, hence the cast.
  const edited = (form.vm as unknown as { localConfig: typeof config }).localConfig
  // Changing a nested object shows that the copy is deep: with a shallow one, `config.order.of`
  // would change as well.
  edited.order.of = 'this kind'
  // `showLabel` wasn't stored and gets its default, while the unknown `col` is kept.
  expect(edited).toEqual({ id: 'lamp', showLabel: false, col: 3, order: { of: 'this kind' } })
  expect(config.order.of).toBe('another kind')
})

test('a settings form shows the default of a setting whose stored value has the wrong type', () => {
  // Each value has another type than its default: a number instead of a string, a string instead
  // of a boolean, and null.
  const config = { format: 24, showDate: 'yes', showSeconds: null }
  const form = mount(TimeConfig, { props: { config } })
  const edited = (form.vm as unknown as { localConfig: object }).localConfig
  expect(edited).toEqual({ format: '24', showDate: true, showSeconds: false })
})
