import { apiPath } from '@/core/apiPath'
import { apiDelete, apiSend, nullIfNoRecord } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { eventSender } from './collaboration'
import { logAndRethrow } from './logAndRethrow'
import type { liveWidgetList, WidgetChange } from './liveWidgetList'
import type { WidgetConfig } from './types'
import { getWidgetSizeConstraints } from './widgetTypes'

interface OpenDashboard {
  openDashboardId: () => string | null
  layoutType: () => string | undefined
}

/**
 * Returns functions that change the widgets of the open dashboard on the hub. Other users who have
 * the same dashboard open get an event for each change.
 */
export function widgetActions(
  widgetList: ReturnType<typeof liveWidgetList>,
  { openDashboardId, layoutType }: OpenDashboard,
) {
  async function addWidget(
    widgetType: string,
    config: WidgetConfig,
    position: { x: number; y: number },
    size: { colSpan: number; rowSpan: number },
  ): Promise<DashboardWidgetRecord | undefined> {
    const dashboardId = openDashboardId()
    if (dashboardId === null) return undefined
    const isOpen = () => openDashboardId() === dashboardId
    return logAndRethrow('Error adding widget:', async () => {
      // Unlike the other widget requests, this one needs field names in snake_case.
      const request = apiSend<object | null>('POST', apiPath`/dashboards/${dashboardId}/widgets`, {
        widget_type: widgetType,
        widget_config: { ...config, ...newWidgetPlace(widgetType, config, position) },
        position_x: position.x,
        position_y: position.y,
        col_span: size.colSpan,
        row_span: size.rowSpan,
      })
      const knownIds = new Set(widgetList.list.value.map(({ id }) => id))
      const created = await widgetList.send(
        request.then(nullIfNoRecord).then((answer) => answer && normalizeDashboardWidget(answer)),
        (added) => {
          if (isOpen()) widgetList.add(added)
        },
      )
      // If the hub responds only "OK", the new widget is in the list that was loaded after that.
      const isNew = ({ id }: DashboardWidgetRecord) => isOpen() && !knownIds.has(id)
      const widget = created ?? widgetList.list.value.findLast(isNew)
      if (widget && isOpen()) {
        notifyOthers('dashboard:widget:update', {
          widgetId: widget.id,
          widgetConfig: widget.widgetConfig,
        })
      }
      return widget
    })
  }

  function newWidgetPlace(type: string, config: WidgetConfig, position: { x: number; y: number }) {
    if (layoutType() !== 'floorplan') return { col: position.x, row: position.y }
    const [w, h] = getWidgetSizeConstraints(type, 'floorplan')?.default ?? []
    return { x: config.x ?? 960, y: config.y ?? 540, w: config.w ?? w, h: config.h ?? h }
  }

  async function saveWidget(
    widgetId: string,
    changes: Partial<DashboardWidgetRecord>,
  ): Promise<void> {
    await widgetList.send(apiSend('PUT', apiPath`/dashboards/widgets/${widgetId}`, changes), () =>
      widgetList.update(widgetId, changes),
    )
    const { widgetConfig } = changes
    if (widgetConfig) notifyOthers('dashboard:widget:update', { widgetId, widgetConfig })
  }

  const updateWidget = (widgetId: string, changes: Partial<DashboardWidgetRecord>) =>
    logAndRethrow('Error updating widget:', () => saveWidget(widgetId, changes))

  /**
   * Changes the settings of widgets, and shows the changes at once. Before saving, each function in
   * `changes` is called again with the hub's current settings, because another user may have
   * changed them.
   */
  function changeWidgets(
    changes: Iterable<readonly [string, (settings: WidgetConfig) => WidgetConfig]>,
  ): Promise<void> {
    const widgetChanges = [...changes].map(([id, change]): [string, WidgetChange] => [
      id,
      (widget) => ({ ...widget, widgetConfig: change(widget.widgetConfig ?? {}) }),
    ])
    return widgetList.change('settings', widgetChanges, async (pendingChange, readNow) => {
      if (!widgetChanges.some(([id]) => pendingChange(id))) return
      const findWidget = await readNow()
      for (const [id] of widgetChanges) {
        const [change, now] = [pendingChange(id), findWidget(id)]
        if (!now) widgetList.remove(id)
        else if (change) await updateWidget(id, { widgetConfig: change(now).widgetConfig })
      }
    })
  }

  /**
   * Saves a widget's new size. During a drag, this is called for each new size, and the hub gets
   * the sizes in the same order.
   */
  function resizeWidget(widgetId: string, colSpan: number, rowSpan: number): Promise<void> {
    const widget = widgetList.get(widgetId)
    if (!widget) return Promise.resolve()
    const size = { colSpan, rowSpan }
    const { widgetConfig = {} } = widget
    // A size in the widget's settings takes precedence over the size in its record, so both have to
    // change.
    const isInSettings = 'colSpan' in widgetConfig || 'rowSpan' in widgetConfig
    const withSize = (settings?: WidgetConfig) => ({ widgetConfig: { ...settings, ...size } })
    const applySize: WidgetChange = (now) => ({
      ...now,
      ...size,
      ...(isInSettings && withSize(now.widgetConfig)),
    })
    notifyOthers('dashboard:widget:resize', { widgetId, ...size })
    return widgetList.change('size', [[widgetId, applySize]], async (pendingChange, readNow) => {
      try {
        await saveWidget(widgetId, size)
        // Only save the settings for the last size of a drag, because this needs another request.
        // If the widget already has a newer size, `pendingChange` returns undefined.
        if (!isInSettings || !pendingChange(widgetId)) return
        const findWidget = await readNow()
        await saveWidget(widgetId, withSize(findWidget(widgetId)?.widgetConfig))
      } catch (reason) {
        console.error('Error resizing widget:', reason)
        // Only report a failure of the last step of a drag. If an earlier step fails, the widget
        // already has a newer size.
        if (pendingChange(widgetId))
          useToast().error(`Could not resize the widget: ${reasonOf(reason)}`)
      }
    })
  }

  async function deleteWidget(widgetId: string): Promise<void> {
    await logAndRethrow('Error deleting widget:', () =>
      widgetList.send(apiDelete(apiPath`/dashboards/widgets/${widgetId}`), () =>
        widgetList.remove(widgetId),
      ),
    )
    notifyOthers('dashboard:widget:delete', { widgetId })
  }

  const startEditingWidget = (widgetId: string) =>
    notifyOthers('dashboard:widget:editing:start', { widgetId, ...eventSender(true) })
  const stopEditingWidget = (widgetId: string) =>
    notifyOthers('dashboard:widget:editing:stop', { widgetId })

  /** Sends an event to the other users who have this dashboard open. */
  function notifyOthers(event: string, details: object) {
    const dashboardId = openDashboardId()
    if (dashboardId) useSocketStore().emit(event, { dashboardId, ...details, ...eventSender() })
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
