/*
 * Checks that the widget editor shows a loading text first and the clock's settings form
 * afterwards, without an error reaching Vue's handler.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import type { DashboardData } from '../types'
import WidgetEditor from './WidgetEditor.vue'

test('a loading indicator is shown until the settings form is loaded', async () => {
  setActivePinia(createPinia())
  const errorHandler = vi.fn()
  // Fake timers let the test skip 150 ms at once. Real ones are restored before it waits for the
  // form to load.
  vi.useFakeTimers()
  mount(WidgetEditor, {
    props: {
      open: true,
      widget: normalizeDashboardWidget({ id: 'clock', widgetType: 'time' }),
      layoutType: 'column',
      dashboardData: {} as DashboardData,
    },
    global: { config: { errorHandler } },
    attachTo: document.body,
  })
  await nextTick()
  vi.advanceTimersByTime(150)
  vi.useRealTimers()
  await nextTick()
  expect(document.body.textContent).toContain('Loading widget...')
  // The form arrives asynchronously, so the check is repeated until it passes.
  await vi.waitFor(() => expect(document.body.textContent).toContain('Time Format'))
  expect(errorHandler).not.toHaveBeenCalled()
})
