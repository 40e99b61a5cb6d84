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

/** What is asked of the hub for the widgets of the open dashboard. Others who have it open hear of it. */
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
      // The hub takes this one record in its own spelling.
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
   * Changes what widgets hold in their settings: each function is given them as the hub holds them
   * now, since a colleague may have saved others. What it answers shows at once.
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

  /** Each step of a drag is one call; they go out in their order. */
  function resizeWidget(widgetId: string, colSpan: number, rowSpan: number): Promise<void> {
    const widget = open.get(widgetId)
    if (!widget) return Promise.resolve()
    const size = { colSpan, rowSpan }
    const { widgetConfig = {} } = widget
    // A size in the settings is the one that the grid draws.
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
        // Only where the drag ends is what the settings are to hold.
        if (!isInSettings || !due(widgetId)) return
        const nowOf = await readNow()
        await put(widgetId, withSize(nowOf(widgetId)?.widgetConfig))
      } catch (reason) {
        console.error('Error resizing widget:', reason)
        // Only where the drag ends is what people see, and goes back.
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

  /** Lets the others who have this dashboard open know. */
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
