import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { me } from './collaboration'
import { logged } from './logged'
import type { openWidgets, WidgetChange } from './openWidgets'
import type { WidgetConfig } from './types'
import { getWidgetSizeConstraints } from './widgetTypes'

interface OpenDashboard {
  openId: () => string | null
  layoutType: () => string | undefined
}

/**
 * Requests that change widgets of the open dashboard. Other users who have it open get an event.
 */
export function widgetChanges(
  open: ReturnType<typeof openWidgets>,
  { openId, layoutType }: OpenDashboard,
) {
  async function addWidget(
    widgetType: string,
    config: WidgetConfig,
    position: { x: number; y: number },
    size: { colSpan: number; rowSpan: number },
  ): Promise<DashboardWidgetRecord | undefined> {
    const dashboardId = openId()
    if (dashboardId === null) return undefined
    const isOpen = () => openId() === dashboardId
    return logged('Error adding widget:', async () => {
      // Only this request needs field names in snake_case.
      const request = apiSend<object>('POST', apiPath`/dashboards/${dashboardId}/widgets`, {
        widget_type: widgetType,
        widget_config: { ...config, ...firstPlace(widgetType, config, position) },
        position_x: position.x,
        position_y: position.y,
        col_span: size.colSpan,
        row_span: size.rowSpan,
      })
      const widget = await open.send(request.then(normalizeDashboardWidget), (added) => {
        if (isOpen()) open.add(added)
      })
      if (isOpen()) {
        tell('dashboard:widget:update', { widgetId: widget.id, widgetConfig: widget.widgetConfig })
      }
      return widget
    })
  }

  function firstPlace(type: string, config: WidgetConfig, position: { x: number; y: number }) {
    if (layoutType() !== 'floorplan') return { col: position.x, row: position.y }
    const [w, h] = getWidgetSizeConstraints(type, 'floorplan')?.default ?? []
    return { x: config.x ?? 960, y: config.y ?? 540, w: config.w ?? w, h: config.h ?? h }
  }

  async function put(widgetId: string, changes: Partial<DashboardWidgetRecord>): Promise<void> {
    await open.send(apiSend('PUT', apiPath`/dashboards/widgets/${widgetId}`, changes), () =>
      open.update(widgetId, changes),
    )
    const { widgetConfig } = changes
    if (widgetConfig) tell('dashboard:widget:update', { widgetId, widgetConfig })
  }

  const updateWidget = (widgetId: string, changes: Partial<DashboardWidgetRecord>) =>
    logged('Error updating widget:', () => put(widgetId, changes))

  /**
   * Changes the settings of widgets, and shows that at once. Before it is saved, each function is
   * called again with the settings that the hub has now, because another user may have changed
   * them.
   */
  function changeWidgets(
    changes: Iterable<readonly [string, (settings: WidgetConfig) => WidgetConfig]>,
  ): Promise<void> {
    const changed = [...changes].map(([id, change]): [string, WidgetChange] => [
      id,
      (widget) => ({ ...widget, widgetConfig: change(widget.widgetConfig ?? {}) }),
    ])
    return open.change('settings', changed, async (due, readNow) => {
      if (!changed.some(([id]) => due(id))) return
      const nowOf = await readNow()
      for (const [id] of changed) {
        const [change, now] = [due(id), nowOf(id)]
        if (!now) open.remove(id)
        else if (change) await updateWidget(id, { widgetConfig: change(now).widgetConfig })
      }
    })
  }

  /** Called for each step of a drag. The requests are sent in the same order. */
  function resizeWidget(widgetId: string, colSpan: number, rowSpan: number): Promise<void> {
    const widget = open.get(widgetId)
    if (!widget) return Promise.resolve()
    const size = { colSpan, rowSpan }
    const { widgetConfig = {} } = widget
    // If the settings contain a size, the grid uses that one, so it has to change as well.
    const isInSettings = 'colSpan' in widgetConfig || 'rowSpan' in widgetConfig
    const withSize = (settings?: WidgetConfig) => ({ widgetConfig: { ...settings, ...size } })
    const resized: WidgetChange = (now) => ({
      ...now,
      ...size,
      ...(isInSettings && withSize(now.widgetConfig)),
    })
    tell('dashboard:widget:resize', { widgetId, ...size })
    return open.change('size', [[widgetId, resized]], async (due, readNow) => {
      try {
        await put(widgetId, size)
        // The settings are only saved for the last step of a drag.
        if (!isInSettings || !due(widgetId)) return
        const nowOf = await readNow()
        await put(widgetId, withSize(nowOf(widgetId)?.widgetConfig))
      } catch (reason) {
        console.error('Error resizing widget:', reason)
        // Only report the failure of the last step: if an earlier one fails, a newer size is shown
        // already.
        if (due(widgetId)) useToast().error(`Could not resize the widget: ${reasonOf(reason)}`)
      }
    })
  }

  async function deleteWidget(widgetId: string): Promise<void> {
    await logged('Error deleting widget:', () =>
      open.send(apiSend('DELETE', apiPath`/dashboards/widgets/${widgetId}`), () =>
        open.remove(widgetId),
      ),
    )
    tell('dashboard:widget:delete', { widgetId })
  }

  const startEditingWidget = (widgetId: string) =>
    tell('dashboard:widget:editing:start', { widgetId, ...me(true) })
  const stopEditingWidget = (widgetId: string) =>
    tell('dashboard:widget:editing:stop', { widgetId })

  /** Sends an event to the other users who have this dashboard open. */
  function tell(event: string, details: object) {
    const dashboardId = openId()
    if (dashboardId) useSocketStore().emit(event, { dashboardId, ...details, ...me() })
  }

  return {
    addWidget,
    updateWidget,
    changeWidgets,
    resizeWidget,
    deleteWidget,
    startEditingWidget,
    stopEditingWidget,
  }
}
