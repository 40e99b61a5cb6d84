/*
 * Checks when a value reported by the hub reaches the screen and how much is rendered for it.
 * Events go in through `dispatchHubEvent`, and the results are read from `useDeviceLiveValues` and
 * from the value records in the store. Fake timers are switched on before each store is created,
 * so the tests decide when the 250 ms waits end.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import {
  computed,
  defineComponent,
  effectScope,
  h,
  nextTick,
  watch,
  watchEffect,
  type PropType,
} from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { normalizeDevice } from './normalizers'
import type { Device } from './types'
import { useDeviceLiveValues } from './useDeviceLiveValues'
import { useEntitiesStore } from './useEntitiesStore'

test('in a home with 5,000 devices, a changed value renders only the components that show it', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const store = useEntitiesStore()
  store.devices = Array.from({ length: 5000 }, (_, n) =>
    normalizeDevice({
      id: `d${n}`,
      deviceName: `Device ${n}`,
      values: [
        { valueKey: 'on_off', currentValue: false },
        { valueKey: 'power', currentValue: 0 },
      ],
    }),
  )

  let renderLog: string[] = []
  const Tile = defineComponent({
    props: { device: { type: Object as PropType<Device>, required: true } },
    setup(props) {
      const { currentValues } = useDeviceLiveValues(
        () => props.device.id,
        () => props.device.deviceValues,
      )
      // The log gets one entry per render. Since this reads only the name and `on_off`, a change
      // of `power` gives a tile no reason to render.
      return () => {
        renderLog.push(props.device.id)
        return h('p', `${props.device.deviceName} ${String(currentValues.get('on_off'))}`)
      }
    },
  })
  const Page = () => {
    renderLog.push('page')
    return store.sortedDevices.slice(0, 40).map((device) => h(Tile, { key: device.id, device }))
  }
  const page = mount(Page)
  const record = computed(() => store.getDevice('d1')!.deviceValues![0]!)
  watchEffect(() => renderLog.push(`record ${String(record.value.currentValue)}`))
  // One page, 40 tiles and the first run of the effect make 42.
  expect(renderLog).toHaveLength(42)

  // Reports one change under both event names, which must not cause a second render. The first
  // tick renders what was applied at once, the second what the timers applied.
  const change = async (deviceId: string, valueKey: string, value: unknown) => {
    renderLog = []
    dispatchHubEvent('value_changed', { deviceId, valueKey, value })
    dispatchHubEvent('device_value_changed', { deviceId, valueKey, value })
    await nextTick()
    vi.advanceTimersByTime(250)
    await nextTick()
    return renderLog
  }
  expect(await change('d1', 'on_off', true)).toEqual(['record true', 'd1'])
  expect(page.text()).toContain('Device 1 true')
  expect(await change('d2', 'power', 40)).toEqual([])
  expect(await change('d4000', 'on_off', true)).toEqual([])

  renderLog = []
  store.updateDevice('d1', { shortName: 'Hall' })
  await nextTick()
  // The page and one tile render, the other 39 don't. The effect stays silent too, so `record`
  // still yields the same value object.
  expect(renderLog).toEqual(['page', 'd1'])
  page.unmount()
  vi.useRealTimers()
})

test('a component that is mounted before a changed value is written to its record shows the new value', () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const store = useEntitiesStore()
  store.addDevice(
    normalizeDevice({ id: 'lamp', values: [{ valueKey: 'on_off', currentValue: false }] }),
  )
  const { deviceValues } = store.getDevice('lamp')!
  for (const value of [false, true]) {
    dispatchHubEvent('device_value_changed', { deviceId: 'lamp', valueKey: 'on_off', value })
  }
  // Keys are case-sensitive here, so this 7 must not replace the value of `on_off`.
  dispatchHubEvent('device_value_changed', { deviceId: 'lamp', valueKey: 'On_Off', value: 7 })
  const view = effectScope()
  const { currentValues } = view.run(() => useDeviceLiveValues('lamp', () => deviceValues))!
  // No time has passed since the events: the live value is already the latest one, while the
  // record changes only after 250 ms.
  expect(currentValues.get('on_off')).toBe(true)
  expect(deviceValues![0]!.currentValue).toBe(false)
  vi.advanceTimersByTime(250)
  expect(deviceValues![0]!.currentValue).toBe(true)
  view.stop()
  vi.useRealTimers()
})

test('many changes are shown together, a single one or one that the user waits for at once', () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useEntitiesStore()
  const view = effectScope()
  const receivedValues: unknown[] = []
  view.run(() => {
    const { currentValues } = useDeviceLiveValues('meter')
    // With `flush: 'sync'` the callback runs for each change. By default, Vue would merge 2 and 3
    // into one call and the skipped value would go unnoticed.
    watch(
      () => currentValues.get('power'),
      (value) => receivedValues.push(value),
      { flush: 'sync' },
    )
  })
  const report = (value: number) =>
    dispatchHubEvent('device_value_changed', { deviceId: 'meter', valueKey: 'power', value })
  for (const value of [1, 2, 3]) report(value)
  expect(receivedValues).toEqual([1])
  vi.advanceTimersByTime(250)
  expect(receivedValues).toEqual([1, 2, 3])
  vi.advanceTimersByTime(250)
  report(4)
  expect(receivedValues).toEqual([1, 2, 3, 4])
  useEntitiesStore().prioritizeDevice('meter')
  // This follows 4 without any wait, yet it is shown at once because the device has been
  // prioritized.
  report(5)
  expect(receivedValues).toEqual([1, 2, 3, 4, 5])

  receivedValues.length = 0
  vi.advanceTimersByTime(5000)
  // The values run from 10 to 109, so each differs from the one before. A watcher ignores a
  // repeated value.
  const manyValues = Array.from({ length: 100 }, (_, index) => index + 10)
  manyValues.forEach(report)
  vi.advanceTimersByTime(250)
  expect(receivedValues).toEqual(manyValues)
  report(200)
  vi.advanceTimersByTime(250)
  expect(receivedValues).toEqual(manyValues)
  vi.advanceTimersByTime(1250)
  // After the burst, a single value isn't shown within 250 ms, but it is after 1,500 ms in total.
  expect(receivedValues).toEqual([...manyValues, 200])
  expect(useEntitiesStore().isNoisy).toBe(false)
  view.stop()
  vi.useRealTimers()
})
