/*
 * Checks that the registry and the widget files agree, and that grid cells take over what their
 * parent sets. The second test mounts `DeviceWidget` for each registered kind and for an unknown
 * one, in both widths.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { normalizeDevice } from '@/devices/model/normalizers'
import DeviceWidget from './DeviceWidget.vue'
import { widgets } from './widgetRegistry'

// Widgets that load data while they are mounted get an empty list instead of contacting a hub.
vi.mock('@/core/transport', () => ({ apiJson: vi.fn(async () => []) }))

beforeEach(() => setActivePinia(createPinia()))

test('every widget is listed in widgetRegistry.ts', () => {
  // Eager loading gives the components themselves, so they can be compared by identity with those
  // in the registry.
  const files = import.meta.glob('./*/*Widget.vue', { eager: true, import: 'default' })
  const usedWidgets = new Set<unknown>(Object.values(widgets))
  const unusedFiles = Object.keys(files).filter((file) => !usedWidgets.has(files[file]))
  expect(unusedFiles).toEqual(['./generic/GenericWidget.vue'])
})

test.each(
  [...Object.keys(widgets), 'unheard_of'].flatMap((kind) =>
    [1, 2].map((colSpan) => [kind, colSpan] as const),
  ),
)(
  'the grid cell of a %s, %i columns wide, gets the class and listeners of its parent',
  async (deviceType, colSpan) => {
    const onFocusin = vi.fn()
    const device = normalizeDevice({ id: 'it', deviceName: 'It', deviceType })
    const widget = mount(DeviceWidget, {
      props: { device, mode: 'grid', colSpan },
      attrs: { class: 'shifted', 'data-cell': '7', onFocusin },
    })
    await flushPromises()
    // The class and the attribute must end up on the same element.
    const cell = widget.get('.shifted[data-cell="7"]')
    expect(cell.text()).toContain('It')
    await cell.trigger('focusin')
    expect(onFocusin).toHaveBeenCalledOnce()
    widget.unmount()
  },
)
