import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import { useDashboardStore } from '../useDashboardStore'
import ResizeHandle from './ResizeHandle.vue'

test('a drag sends a size that the hub refuses only once', async () => {
  setActivePinia(createPinia())
  Element.prototype.setPointerCapture = () => {}
  // The widget keeps its size, as after a refusal.
  const resizeWidget = vi.spyOn(useDashboardStore(), 'resizeWidget').mockResolvedValue()
  const widget = normalizeDashboardWidget({ id: 'it', widgetType: 'chart', colSpan: 2 })
  const handle = mount(ResizeHandle, { props: { widget } })
  const drag = async (...distances: number[]) => {
    await handle.trigger('pointerdown', { clientX: 0, clientY: 0 })
    for (const clientX of distances) await handle.trigger('pointermove', { clientX, clientY: 0 })
    await handle.trigger('pointerup')
  }
  await drag(90, 100, 110, 200)
  await drag(100)
  expect(resizeWidget.mock.calls.map(([, colSpan]) => colSpan)).toEqual([3, 4, 3])
})
