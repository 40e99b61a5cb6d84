/*
 * Mounts a widget for a made-up device with the id `it` and operates it as a user and the hub
 * would. Importing this module registers the hooks that reset the clock, the store and the mocked
 * transport for each test. Commands go out through the mocked `apiSend`, where `sentCommands`
 * reads them, and reports come in through `dispatchHubEvent`.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { apiJson, apiSend } from '@/core/transport'
import { normalizeDevice } from '@/devices/model/normalizers'
import DeviceWidget from './DeviceWidget.vue'
import type { WidgetMode } from './widget'

/* Helpers for the tests of widgets. Each of these test files has to mock `@/core/transport`. */

const BAR = { left: 100, top: 0, width: 300, height: 300, right: 400, bottom: 300 } as DOMRect

/** The mounted widget, and the mocked response for each path. */
export const testContext = {
  widget: undefined as unknown as VueWrapper,
  // May return a value or a promise. A rejected promise makes the request fail, and one that never
  // settles keeps it running.
  answer: (_path: string): unknown => [],
}

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  testContext.answer = () => []
  vi.mocked(apiJson)
    .mockReset()
    .mockImplementation(async (path) => testContext.answer(path))
  // The reset also forgets the recorded calls, so `sentCommands` starts empty in each test.
  vi.mocked(apiSend)
    .mockReset()
    .mockImplementation(async (_, path) => testContext.answer(path))
  Element.prototype.setPointerCapture = () => {}
  // All elements get the same box, so a place on a bar can be converted to coordinates without a
  // real layout.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(BAR)
})
afterEach(() => {
  testContext.widget?.unmount()
  vi.useRealTimers()
})

/** Returns what was sent to the hub: a pair of value key and value for each request. */
export const sentCommands = () =>
  vi
    .mocked(apiSend)
    .mock.calls.map(([, path, record]) => [
      path.split('/')[4],
      (record as { value: unknown }).value,
    ])

/**
 * An object is merged into the value's record, so a test can add a unit or a name. `null` adds
 * nothing, which leaves a value that exists but has no reading.
 */
export async function mountWidget(
  deviceType: string,
  values: Record<string, unknown>,
  mode: WidgetMode,
) {
  const device = normalizeDevice({
    id: 'it',
    deviceName: 'It',
    deviceType,
    values: Object.entries(values).map(([valueKey, value]) => ({
      id: `it.${valueKey}`,
      valueKey,
      ...(typeof value === 'object' ? value : { value }),
    })),
  })
  testContext.widget = mount(DeviceWidget, { props: { device, mode }, attachTo: document.body })
  await vi.dynamicImportSettled()
  await flushPromises()
  return testContext.widget
}

export async function reportValue(valueKey: string, value: unknown) {
  dispatchHubEvent('device_value_changed', { deviceId: 'it', valueKey, value })
  await vi.advanceTimersByTimeAsync(50)
}

/**
 * Returns the first match. The text may be a part of the label and is case-sensitive, while
 * `title` and `aria-label` have to match in full.
 */
export const button = (text: string) =>
  testContext.widget
    .findAll('button')
    .find(
      (item) =>
        item.text().includes(text) ||
        [item.attributes('title'), item.attributes('aria-label')].includes(text),
    )!

/**
 * Places run from 0 to 1 and set both coordinates, so this works for horizontal and vertical bars.
 * The clock doesn't advance, so delayed values are still waiting afterwards.
 */
export async function dragOnBar(label: string, ...places: number[]) {
  const bar = testContext.widget.find(`input[aria-label="${label}"]`).element.parentElement!
  const point = (type: string, place: number) =>
    bar.dispatchEvent(
      new PointerEvent(type, {
        clientX: BAR.left + place * BAR.width,
        clientY: place * BAR.height,
        pointerType: 'mouse',
        pointerId: 1,
      }),
    )
  point('pointerdown', places[0]!)
  for (const place of places) point('pointermove', place)
  point('pointerup', places.at(-1)!)
  await flushPromises()
}
