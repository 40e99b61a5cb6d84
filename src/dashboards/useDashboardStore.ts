import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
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

type WidgetsAnswer = { widgets?: unknown[] } | null

const firstLayout: Record<string, Record<string, unknown>> = {
  grid: { columns: 12, rows: 4 },
  column: { columns: 3 },
}

/** The hub's dashboards, and the widgets of the one that is open. */
export const useDashboardStore = defineStore('dashboard', () => {
  const dashboards = shallowRef<DashboardRecord[]>([])
  const activeDashboardId = ref<string | null>(null)
  const widgets = shallowRef<DashboardWidgetRecord[]>([])
  const editMode = ref(false)
  /** Why the list or the widgets are not there. Loads never raise: they keep what there was. */
  const error = ref<string | null>(null)
  const widgetsError = ref<string | null>(null)
  const zoomStates = new Map<string, ZoomState>()

  const activeDashboard = computed(
    () => dashboards.value.find(({ id }) => id === activeDashboardId.value) ?? null,
  )
  const listLoads = latestWins()
  const widgetLoads = latestWins()
  /** When the list was read last; 0 before that: then nobody knows whether there are any. */
  const listRead = ref(0)
  /** The dashboard whose widgets were read last. */
  let read: string | null = null
  let expected: { dashboardId: string; answer: Promise<WidgetsAnswer> } | null = null
  /** The dashboards of homes that this run has left. */
  const left = new Set<string>()

  function patchDashboard(id: string, changes: Partial<DashboardRecord>) {
    dashboards.value = dashboards.value.map((dashboard) =>
      dashboard.id === id ? { ...dashboard, ...changes } : dashboard,
    )
  }

  function patchWidget(id: string, changes: Partial<DashboardWidgetRecord>) {
    widgets.value = widgets.value.map((widget) =>
      widget.id === id ? { ...widget, ...changes } : widget,
    )
  }

  const dropWidget = (id: string) => {
    widgets.value = widgets.value.filter((widget) => widget.id !== id)
  }

  const activeEditors = followOthers({
    openId: () => activeDashboardId.value,
    patchWidget(id, changes) {
      if (widgets.value.some((widget) => widget.id === id)) patchWidget(id, changes)
      // Somebody has just added it.
      else if (read) void loadWidgets(read)
    },
    dropWidget,
    patchDashboard,
  })

  async function loadDashboards(): Promise<void> {
    const isLatest = listLoads()
    error.value = null
    try {
      const list = normalizeList(await apiJson('/dashboards'), normalizeDashboard)
      if (!isLatest()) return
      dashboards.value = list
      listRead.value = Date.now()
      if (activeDashboardId.value === null) {
        const last = readStored(LAST_VIEWED_KEY)
        const first =
          list.find(({ id }) => id === last) ?? list.find(({ isDefault }) => isDefault) ?? list[0]
        activeDashboardId.value = first?.id ?? null
      }
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading dashboards:', reason)
      error.value = 'Failed to load dashboards'
    }
  }

  const readWidgets = (dashboardId: string) =>
    apiJson<WidgetsAnswer>(apiPath`/dashboards/${dashboardId}`)

  /** Asks for widgets that `loadWidgets` is to take, before it is known whether they can be shown. */
  function expectWidgets(dashboardId: string) {
    const answer = readWidgets(dashboardId)
    answer.catch(() => {})
    expected = { dashboardId, answer }
  }

  async function loadWidgets(dashboardId: string): Promise<void> {
    const isLatest = widgetLoads()
    const early = expected?.dashboardId === dashboardId ? expected.answer : null
    expected = null
    widgetsError.value = null
    try {
      const answer = await (early ?? readWidgets(dashboardId))
      if (!isLatest()) return
      widgets.value = normalizeList(answer?.widgets ?? [], normalizeDashboardWidget)
      read = dashboardId
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading widgets:', reason)
      widgetsError.value = 'Failed to load dashboard'
    }
  }

  async function setActiveDashboard(dashboardId: string): Promise<void> {
    // Nobody is to tap on a widget of the dashboard that he has just left.
    if (dashboardId !== activeDashboardId.value) widgets.value = []
    activeDashboardId.value = dashboardId
    activeEditors.value = new Map()
    writeStored(LAST_VIEWED_KEY, dashboardId)
    await loadWidgets(dashboardId)
    if (activeDashboardId.value === dashboardId) join(dashboardId)
  }

  function join(dashboardId: string) {
    useSocketStore().emit('dashboard:join', { dashboardId, ...me(true) })
  }

  // What others did while the line was broken was not heard, nor that they left.
  onHubConnect(() => {
    activeEditors.value = new Map()
    if (!read || read !== activeDashboardId.value) return
    join(read)
    void loadWidgets(read)
    void loadDashboards()
  })

  async function createDashboard(
    name: string,
    layoutType = 'grid',
    icon?: string | null,
    layoutConfig: Record<string, unknown> = firstLayout[layoutType] ?? {},
  ): Promise<DashboardRecord> {
    return logged('Error creating dashboard:', () =>
      open('/dashboards', { name, layoutType, layoutConfig, icon: icon ?? null }),
    )
  }

  async function cloneFromTemplate(templateId: string, name?: string): Promise<DashboardRecord> {
    return logged('Error cloning template:', () =>
      open(apiPath`/dashboards/from-template/${templateId}`, { name }),
    )
  }

  async function open(path: string, body: object): Promise<DashboardRecord> {
    const answer = await apiSend<object>('POST', path, body)
    const dashboard = normalizeDashboard(answer)
    dashboards.value = [...dashboards.value, dashboard]
    await setActiveDashboard(dashboard.id)
    return dashboard
  }

  async function updateDashboard(dashboardId: string, changes: DashboardChanges): Promise<void> {
    const body = Object.fromEntries(
      changeable.filter((key) => key in changes).map((key) => [key, changes[key]]),
    )
    await logged('Error updating dashboard:', async () => {
      const answer = await apiSend<object | null>('PUT', apiPath`/dashboards/${dashboardId}`, body)
      patchDashboard(dashboardId, answer ? normalizeDashboard(answer) : changes)
    })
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
      apiSend('DELETE', apiPath`/dashboards/${dashboardId}`),
    )
    dashboards.value = dashboards.value.filter(({ id }) => id !== dashboardId)
    if (activeDashboardId.value !== dashboardId) return
    widgets.value = []
    activeEditors.value = new Map()
    activeDashboardId.value = dashboards.value[0]?.id ?? null
    if (activeDashboardId.value) await loadWidgets(activeDashboardId.value)
  }

  async function reorderDashboards(ids: readonly string[]): Promise<void> {
    dashboards.value = ids.flatMap((id, index) => {
      const dashboard = dashboards.value.find((item) => item.id === id)
      return dashboard ? [{ ...dashboard, sortOrder: index + 1 }] : []
    })
    let refusal: unknown
    for (const [index, id] of ids.entries()) {
      try {
        await updateDashboard(id, { sortOrder: index + 1 })
      } catch (reason) {
        console.error('Failed to update sort order for dashboard', id, reason)
        refusal ??= reason
      }
    }
    if (!refusal) return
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
    return logged('Error adding widget:', async () => {
      // The hub takes this one record in its own spelling.
      const answer = await apiSend<object>('POST', apiPath`/dashboards/${dashboardId}/widgets`, {
        widget_type: widgetType,
        widget_config: { ...config, ...firstPlace(widgetType, config, position) },
        position_x: position.x,
        position_y: position.y,
        col_span: size.colSpan,
        row_span: size.rowSpan,
      })
      const widget = normalizeDashboardWidget(answer)
      if (activeDashboardId.value === dashboardId) {
        widgets.value = [...widgets.value, widget]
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

  async function updateWidget(
    widgetId: string,
    changes: Partial<DashboardWidgetRecord>,
  ): Promise<void> {
    await logged('Error updating widget:', () =>
      apiSend('PUT', apiPath`/dashboards/widgets/${widgetId}`, changes),
    )
    patchWidget(widgetId, changes)
    const { widgetConfig } = changes
    if (widgetConfig) tell('dashboard:widget:update', { widgetId, widgetConfig })
  }

  let resizing = Promise.resolve()
  let resizes = 0

  /** Each step of a drag is one call; they go out in their order. */
  function resizeWidget(widgetId: string, colSpan: number, rowSpan: number): Promise<void> {
    const widget = widgets.value.find(({ id }) => id === widgetId)
    if (!widget) return Promise.resolve()
    const mine = ++resizes
    const changes: Partial<DashboardWidgetRecord> = { colSpan, rowSpan }
    // A size in the settings is the one that the grid draws.
    if (
      widget.widgetConfig &&
      ('colSpan' in widget.widgetConfig || 'rowSpan' in widget.widgetConfig)
    ) {
      changes.widgetConfig = { ...widget.widgetConfig, colSpan, rowSpan }
    }
    patchWidget(widgetId, changes)
    tell('dashboard:widget:resize', { widgetId, colSpan, rowSpan })
    resizing = resizing.then(async () => {
      try {
        const path = apiPath`/dashboards/widgets/${widgetId}`
        await apiSend('PUT', path, { colSpan, rowSpan })
        if (changes.widgetConfig) {
          await apiSend('PUT', path, { widgetConfig: changes.widgetConfig })
          tell('dashboard:widget:update', { widgetId, widgetConfig: changes.widgetConfig })
        }
      } catch (reason) {
        console.error('Error resizing widget:', reason)
        // Only where the drag ends is what people see, and goes back.
        if (mine !== resizes) return
        useToast().error(`Could not resize the widget: ${reasonOf(reason)}`)
        if (read) await loadWidgets(read)
      }
    })
    return resizing
  }

  async function deleteWidget(widgetId: string): Promise<void> {
    await logged('Error deleting widget:', () =>
      apiSend('DELETE', apiPath`/dashboards/widgets/${widgetId}`),
    )
    dropWidget(widgetId)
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
    listLoads.drop()
    widgetLoads.drop()
    listRead.value = 0
    read = null
    expected = null
    for (const { id } of dashboards.value) left.add(id)
    dashboards.value = []
    widgets.value = []
    activeDashboardId.value = null
    activeEditors.value = new Map()
    editMode.value = false
    error.value = null
    widgetsError.value = null
    zoomStates.clear()
  })

  return {
    dashboards,
    activeDashboardId,
    activeDashboard,
    widgets,
    editMode,
    activeEditors,
    error,
    widgetsError,
    dashboardData: { datapoints: {} as Record<string, unknown[]> },
    hasNone: computed(() => listRead.value > 0 && dashboards.value.length === 0),
    /** Dashboards may have been made or renamed by others since. */
    isListStale: () => Date.now() - listRead.value > STALE_MS,
    wasElsewhere: (dashboardId: string) => left.has(dashboardId),
    loadDashboards,
    expectWidgets,
    loadWidgets,
    setActiveDashboard,
    createDashboard,
    cloneFromTemplate,
    updateDashboard,
    deleteDashboard,
    reorderDashboards,
    addWidget,
    updateWidget,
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
