/*
 * Drags the mounted handle with simulated pointer events and checks which column counts reach the
 * store. `resizeWidget` is replaced by a spy that changes nothing, so the `widget` prop keeps its
 * two columns throughout.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import { useDashboardStore } from '../useDashboardStore'
import ResizeHandle from './ResizeHandle.vue'

const press = { clientX: 0, clientY: 0, isPrimary: true }

function mountHandle() {
  setActivePinia(createPinia())
  Element.prototype.setPointerCapture = () => {}
  // The widget keeps its size, as after a refusal.
  const resizeWidget = vi.spyOn(useDashboardStore(), 'resizeWidget').mockResolvedValue()
  const widget = normalizeDashboardWidget({ id: 'it', widgetType: 'chart', colSpan: 2 })
  const handle = mount(ResizeHandle, { props: { widget }, attachTo: document.body })
  return { handle, sentSpans: () => resizeWidget.mock.calls.map(([, colSpan]) => colSpan) }
}

test('a drag sends a size that the hub refuses only once', async () => {
  const { handle, sentSpans } = mountHandle()
  const drag = async (...distances: number[]) => {
    await handle.trigger('pointerdown', press)
    for (const clientX of distances) await handle.trigger('pointermove', { clientX, clientY: 0 })
    await handle.trigger('pointerup')
  }
  await drag(90, 100, 110, 200)
  await drag(100)
  // At 100 pixels per column, 90 rounds to one more column, so 3 is sent. 100 and 110 give 3 again
  // and send nothing, and 200 gives 4. The second drag starts from 2 again and sends 3.
  expect(sentSpans()).toEqual([3, 4, 3])
})

test('a second finger ends the drag, and the widget gets its old size back', async () => {
  const { handle, sentSpans } = mountHandle()
  const pinch = async (...distances: number[]) => {
    await handle.trigger('pointerdown', press)
    for (const clientX of distances) await handle.trigger('pointermove', { clientX, clientY: 0 })
    await handle.trigger('pointerdown', { ...press, isPrimary: false })
    await handle.trigger('pointermove', { clientX: 300, clientY: 0 })
    await handle.trigger('pointerup')
  }
  await pinch()
  expect(sentSpans()).toEqual([])
  await pinch(100)
  // The drag sends 3 and the second finger sends the original 2. The later move to 300 no longer
  // counts.
  expect(sentSpans()).toEqual([3, 2])
})
