import { nextTick, reactive, type Ref } from 'vue'
import type { DashboardRecord } from '@/devices/model/types'
import type { BimPlacement } from './model/placement'
import { findFreeDashboardSlot, orderOf } from './placement'
import { freePlanPlace } from './plan/freePlanPlace'
import type { WidgetConfig } from './types'
import { useDashboardStore } from './useDashboardStore'

const PIN_SIZE = 115

/** Adds widgets to the open dashboard, at places where there is room for them. */
export function useNewWidgets(
  dashboard: Ref<DashboardRecord | undefined>,
  toastFailure: (what: string) => (reason: unknown) => void,
) {
  const store = useDashboardStore()

  async function add(type: string, config: WidgetConfig = {}, what = 'widget') {
    const isOnPlan = dashboard.value?.layoutType === 'floorplan'
    const isInColumns = dashboard.value?.layoutType === 'column'
    const slot = findFreeDashboardSlot(dashboard.value, store.widgets)
    const place = isOnPlan && freePlanPlace(type, store.widgets, dashboard.value!.layoutConfig)
    const columnOrder = isInColumns && { order: Math.max(-1, ...store.widgets.map(orderOf)) + 1 }
    const widget = await store
      .addWidget(type, { ...config, ...place, ...columnOrder }, place || slot, {
        colSpan: 1,
        rowSpan: 1,
      })
      .catch(toastFailure(`add the ${what}`))
    if (!widget || isOnPlan) return widget
    await nextTick()
    // Scroll to the new widget, because it may be far down the page.
    document
      .querySelector(`[data-widget="${CSS.escape(widget.id)}"]`)
      ?.scrollIntoView({ block: 'center' })
    return widget
  }

  const newWidgets = reactive({
    /**
     * The point on the building model where the next devices are placed, if the user has chosen
     * one.
     */
    bimPlacement: undefined as BimPlacement | undefined,
    add,
    /**
     * Adds the devices one after the other, so that each gets the next free place. It stops when
     * the user leaves the dashboard, otherwise the rest would be added to the next one.
     */
    async addDevices(requests: { deviceId: string; widgetType: string }[]) {
      const place = newWidgets.bimPlacement && {
        ...newWidgets.bimPlacement,
        w: PIN_SIZE,
        h: PIN_SIZE,
      }
      newWidgets.bimPlacement = undefined
      const dashboardId = dashboard.value?.id
      for (const [index, { deviceId, widgetType }] of requests.entries()) {
        if (dashboard.value?.id !== dashboardId) {
          const left = `${requests.length - index} of ${requests.length} devices`
          return toastFailure(`add ${left}`)(new Error('you left the dashboard'))
        }
        await add(widgetType, { id: deviceId, ...place }, 'device')
      }
    },
  })
  return newWidgets
}
