import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubConnect } from '@/core/hubEvents'
import { liveList } from '@/core/liveList'
import { heldIn, saysSame } from '@/core/ownChanges'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'
import { apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import {
  normalizeDashboard,
  normalizeDashboardWidget,
  normalizeList,
} from '@/devices/model/normalizers'
import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { followOthers } from './collaboration'
import { openWidgets, type WidgetChange } from './openWidgets'
import type { WidgetConfig, ZoomState } from './types'
import { getWidgetSizeConstraints } from './widgetTypes'

const LAST_VIEWED_KEY = 'lastViewedDashboard'
const STALE_MS = 30_000

export type DashboardChanges = Partial<
  Pick<
    DashboardRecord,
    | 'name'
    | 'icon'
    | 'layoutType'
    | 'layoutConfig'
    | 'cameraBackgroundId'
    | 'backgroundStreamType'
    | 'sortOrder'
  >
>

const changeable = [
  'name',
  'icon',
  'layoutType',
  'layoutConfig',
  'cameraBackgroundId',
  'backgroundStreamType',
  'sortOrder',
] as const

const readDashboards = async () => normalizeList(await apiJson('/dashboards'), normalizeDashboard)

const firstLayout: Record<string, Record<string, unknown>> = {
  grid: { columns: 12, rows: 4 },
  column: { columns: 3 },
}

/** The hub's dashboards, and the widgets of the one that is open. */
export const useDashboardStore = defineStore('dashboard', () => {
  /** The dashboards of homes that this run has left. */
  const left = new Set<string>()
  // Heard before the list forgets them.
  onSessionEnd(() => dashboards.value.forEach(({ id }) => left.add(id)))

  /** When the list was read last. */
  let listRead = 0
  const list = liveList<DashboardRecord>({
    read: async () => (await readDashboards()).map(asKnown),
    reason: () => 'Failed to load dashboards',
    onRead: () => (listRead = Date.now()),
  })
  const dashboards = list.list
  /** What is on the screen isn't made anew for an answer that says the same. */
  function asKnown(read: DashboardRecord): DashboardRecord {
    const known = list.get(read.id)
    return known && saysSame(known, read) ? known : read
  }
  const open = openWidgets()
  const widgets = open.list

  const activeDashboardId = ref<string | null>(null)
  const activeDashboard = computed(() => list.get(activeDashboardId.value ?? '') ?? null)
  const editMode = ref(false)
  const zoomStates = new Map<string, ZoomState>()

  const activeEditors = followOthers({
    openId: () => activeDashboardId.value,
    updateWidget(id, changes) {
      // Somebody has just added it.
      if (open.loaded.value && !open.get(id)) void open.reread()
      open.update(id, changes)
    },
    removeWidget: open.remove,
    updateDashboard: list.update,
  })

  async function loadDashboards(): Promise<void> {
    await list.load()
    if (activeDashboard.value) return
    // Somebody may have deleted the one that was open: nobody is to tap on its widgets any more.
    if (activeDashboardId.value !== null) open.leave()
    const first =
      list.get(readStored(LAST_VIEWED_KEY) ?? '') ??
      dashboards.value.find(({ isDefault }) => isDefault) ??
      dashboards.value[0]
    activeDashboardId.value = first?.id ?? null
  }

  async function setActiveDashboard(dashboardId: string): Promise<void> {
    if (dashboardId !== activeDashboardId.value) open.leave()
    activeDashboardId.value = dashboardId
    activeEditors.value = new Map()
    writeStored(LAST_VIEWED_KEY, dashboardId)
    await open.load(dashboardId)
    if (activeDashboardId.value === dashboardId) join(dashboardId)
  }

  /** Where the others know of this person. */
  let joined: string | null = null
  function join(dashboardId: string) {
    joined = dashboardId
    useSocketStore().emit('dashboard:join', { dashboardId, ...me(true) })
  }

  // That somebody left while the line was broken was not heard.
  onHubConnect(() => {
    activeEditors.value = new Map()
    if (joined && joined === activeDashboardId.value) join(joined)
  })

  async function createDashboard(
    name: string,
    layoutType = 'grid',
    icon?: string | null,
    layoutConfig: Record<string, unknown> = firstLayout[layoutType] ?? {},
  ): Promise<DashboardRecord> {
    return logged('Error creating dashboard:', () =>
      create('/dashboards', { name, layoutType, layoutConfig, icon: icon ?? null }),
    )
  }

  async function cloneFromTemplate(templateId: string, name?: string): Promise<DashboardRecord> {
    return logged('Error cloning template:', () =>
      create(apiPath`/dashboards/from-template/${templateId}`, { name }),
    )
  }

  async function create(path: string, body: object): Promise<DashboardRecord> {
    const request = apiSend<object>('POST', path, body).then(normalizeDashboard)
    const dashboard = await list.send(request, list.add)
    // Whoever has signed out meanwhile is in another home.
    if (list.get(dashboard.id)) await setActiveDashboard(dashboard.id)
    return dashboard
  }

  async function updateDashboard(dashboardId: string, changes: DashboardChanges): Promise<void> {
    const body = Object.fromEntries(
      changeable.filter((key) => key in changes).map((key) => [key, changes[key]]),
    )
    await logged('Error updating dashboard:', () =>
      list.send(
        apiSend<object | null>('PUT', apiPath`/dashboards/${dashboardId}`, body),
        (answer) => list.update(dashboardId, answer ? normalizeDashboard(answer) : changes),
      ),
    )
    const { layoutType, layoutConfig } = changes
    if (!layoutType && !layoutConfig) return
    useSocketStore().emit('dashboard:layout:change', {
      dashboardId,
      layoutType,
      layoutConfig,
      ...me(),
    })
  }

  async function deleteDashboard(dashboardId: string): Promise<void> {
    await logged('Error deleting dashboard:', () =>
      list.send(apiSend('DELETE', apiPath`/dashboards/${dashboardId}`), () =>
        list.remove(dashboardId),
      ),
    )
    if (activeDashboardId.value !== dashboardId) return
    open.leave()
    activeEditors.value = new Map()
    activeDashboardId.value = dashboards.value[0]?.id ?? null
    if (activeDashboardId.value) await open.load(activeDashboardId.value)
  }

  let newestOrder: readonly string[] = []
  let ordering = Promise.resolve()

  function reorderDashboards(ids: readonly string[]): Promise<void> {
    newestOrder = ids
    for (const { id } of dashboards.value) if (!ids.includes(id)) list.remove(id)
    arrange(ids)
    ordering = ordering.then(() => saveOrder(ids))
    return ordering
  }

  function arrange(ids: readonly string[]) {
    list.change(() => {
      const placed = dashboards.value.map((dashboard) => {
        const place = ids.indexOf(dashboard.id)
        return place < 0 ? dashboard : { ...dashboard, sortOrder: place + 1 }
      })
      dashboards.value = placed.sort((one, other) => one.sortOrder - other.sortOrder)
    })
  }

  async function saveOrder(ids: readonly string[]): Promise<void> {
    /** Whoever moves a dashboard on meanwhile has the newer order saved after this one. */
    const isNewest = () => ids === newestOrder
    let refusal: unknown
    for (const [index, id] of ids.entries()) {
      if (!isNewest()) return
      try {
        await updateDashboard(id, { sortOrder: index + 1 })
      } catch (reason) {
        console.error('Failed to update sort order for dashboard', id, reason)
        refusal ??= reason
      }
    }
    if (!isNewest()) return
    // A list that was read between two of them holds half of the order.
    if (!refusal) return arrange(ids)
    useToast().error(`Could not save the order: ${reasonOf(refusal)}`)
    await loadDashboards()
  }

  async function addWidget(
    widgetType: string,
    config: WidgetConfig,
    position: { x: number; y: number },
    size: { colSpan: number; rowSpan: number },
  ): Promise<DashboardWidgetRecord | undefined> {
    const dashboardId = activeDashboardId.value
    if (dashboardId === null) return undefined
    const isOpen = () => activeDashboardId.value === dashboardId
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
    if (activeDashboard.value?.layoutType !== 'floorplan')
      return { col: position.x, row: position.y }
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
    const dashboardId = activeDashboardId.value
    if (dashboardId) useSocketStore().emit(event, { dashboardId, ...details, ...me() })
  }

  onSessionEnd(() => {
    listRead = 0
    newestOrder = []
    joined = null
    activeDashboardId.value = null
    activeEditors.value = new Map()
    editMode.value = false
    zoomStates.clear()
  })

  return {
    dashboards,
    activeDashboardId,
    activeDashboard,
    widgets,
    editMode,
    activeEditors,
    /** Why the list or the widgets are not there. Loads never raise: they keep what there was. */
    error: list.error,
    widgetsError: open.error,
    dashboardData: { datapoints: {} as Record<string, unknown[]> },
    hasNone: computed(() => list.loaded.value && dashboards.value.length === 0),
    /** Dashboards may have been made or renamed by others since. */
    isListStale: () => Date.now() - listRead > STALE_MS,
    wasElsewhere: (dashboardId: string) => left.has(dashboardId),
    wasOpenLast: (dashboardId: string) => readStored(LAST_VIEWED_KEY) === dashboardId,
    loadDashboards,
    expectWidgets: open.expect,
    loadWidgets: open.load,
    setActiveDashboard,
    createDashboard,
    cloneFromTemplate,
    updateDashboard,
    deleteDashboard,
    reorderDashboards,
    addWidget,
    /** What the hub holds right before a save; what is shown stays. */
    readDashboards,
    readDashboard: (id: string) => heldIn(readDashboards, id),
    readWidget: open.readWidget,
    updateWidget,
    changeWidgets,
    resizeWidget,
    deleteWidget,
    startEditingWidget,
    stopEditingWidget,
    getZoomState: (dashboardId: string) => zoomStates.get(dashboardId) ?? null,
    setZoomState: (dashboardId: string, state: ZoomState) =>
      void zoomStates.set(dashboardId, state),
  }
})

/** Logs a failure and leaves it to the caller, who still holds what was typed. */
async function logged<T>(message: string, run: () => Promise<T>): Promise<T> {
  try {
    return await run()
  } catch (reason) {
    console.error(message, reason)
    throw reason
  }
}

function me(withName = false) {
  const { user } = useAuthStore()
  if (!user) return {}
  return withName ? { id: user.id, username: user.name } : { id: user.id }
}
