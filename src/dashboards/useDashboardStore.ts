import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubConnect } from '@/core/hubEvents'
import { liveList } from '@/core/liveList'
import { readFromList, isSameValue } from '@/core/mergeOwnChanges'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'
import { apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { normalizeDashboard, normalizeList } from '@/devices/model/normalizers'
import type { DashboardRecord } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { listenForDashboardEvents, eventSender } from './collaboration'
import { logAndRethrow } from './logAndRethrow'
import { liveWidgetList } from './liveWidgetList'
import type { ZoomState } from './types'
import { widgetActions } from './widgetActions'

const LAST_VIEWED_KEY = 'lastViewedDashboard'
const STALE_MS = 30_000

const changeableKeys = [
  'name',
  'icon',
  'layoutType',
  'layoutConfig',
  'cameraBackgroundId',
  'backgroundStreamType',
  'sortOrder',
] as const

export type DashboardChanges = Partial<Pick<DashboardRecord, (typeof changeableKeys)[number]>>

const readDashboards = async () => normalizeList(await apiJson('/dashboards'), normalizeDashboard)

const defaultLayouts: Record<string, Record<string, unknown>> = {
  grid: { columns: 12, rows: 4 },
  column: { columns: 3 },
}

/** The hub's dashboards, and the widgets of the one that is open. */
export const useDashboardStore = defineStore('dashboard', () => {
  /**
   * Ids of the dashboards in homes that the user has left since the program started. If the user
   * goes back to the URL of such a dashboard, the page opens a dashboard of the current home
   * instead of "Page not found".
   */
  const formerDashboardIds = new Set<string>()
  // Register this listener before `liveList` registers its own, which empties the list when the
  // session ends. Otherwise there would be no ids left to remember.
  onSessionEnd(() => dashboards.value.forEach(({ id }) => formerDashboardIds.add(id)))

  let listReadAt = 0
  const dashboardList = liveList<DashboardRecord>({
    read: async () => (await readDashboards()).map(reuseIfUnchanged),
    errorText: () => 'Failed to load dashboards',
    onLoaded: () => (listReadAt = Date.now()),
  })
  const dashboards = dashboardList.list
  /**
   * Returns the object that is already in the list if the hub's record has the same content. With a
   * new object, the open dashboard would be rendered again.
   */
  function reuseIfUnchanged(record: DashboardRecord): DashboardRecord {
    const knownRecord = dashboardList.get(record.id)
    return knownRecord && isSameValue(knownRecord, record) ? knownRecord : record
  }
  const widgetList = liveWidgetList()
  const widgets = widgetList.list

  const activeDashboardId = ref<string | null>(null)
  const activeDashboard = computed(() => dashboardList.get(activeDashboardId.value ?? '') ?? null)
  const editMode = ref(false)
  const zoomStates = new Map<string, ZoomState>()

  const openDashboardId = () => activeDashboardId.value
  const activeEditors = listenForDashboardEvents({
    openDashboardId,
    updateWidget(id, changes) {
      // If the widget isn't in the list, another user has just added it, so load the list again.
      if (widgetList.loaded.value && !widgetList.get(id)) void widgetList.reread()
      widgetList.update(id, changes)
    },
    removeWidget: widgetList.remove,
    updateDashboard: dashboardList.update,
  })

  async function loadDashboards(): Promise<void> {
    await dashboardList.load()
    if (activeDashboard.value) return
    // Another user may have deleted the open dashboard. Remove its widgets, so that the user can't
    // tap them any more.
    if (activeDashboardId.value !== null) widgetList.clear()
    const first =
      dashboardList.get(readStored(LAST_VIEWED_KEY) ?? '') ??
      dashboards.value.find(({ isDefault }) => isDefault) ??
      dashboards.value[0]
    activeDashboardId.value = first?.id ?? null
  }

  async function setActiveDashboard(dashboardId: string): Promise<void> {
    if (dashboardId !== activeDashboardId.value) widgetList.clear()
    activeDashboardId.value = dashboardId
    activeEditors.value = new Map()
    writeStored(LAST_VIEWED_KEY, dashboardId)
    await widgetList.load(dashboardId)
    if (activeDashboardId.value === dashboardId) join(dashboardId)
  }

  /** Id of the dashboard for which `dashboard:join` was sent last. */
  let joinedId: string | null = null
  function join(dashboardId: string) {
    joinedId = dashboardId
    useSocketStore().emit('dashboard:join', { dashboardId, ...eventSender(true) })
  }

  // While the connection was lost, this client has missed events, so users in the list of editors
  // may have stopped editing long ago. Begin with an empty list.
  onHubConnect(() => {
    activeEditors.value = new Map()
    if (joinedId && joinedId === activeDashboardId.value) join(joinedId)
  })

  async function createDashboard(
    name: string,
    layoutType = 'grid',
    icon?: string | null,
    layoutConfig: Record<string, unknown> = defaultLayouts[layoutType] ?? {},
  ): Promise<DashboardRecord> {
    return logAndRethrow('Error creating dashboard:', () =>
      postDashboard('/dashboards', { name, layoutType, layoutConfig, icon: icon ?? null }),
    )
  }

  async function cloneFromTemplate(templateId: string, name?: string): Promise<DashboardRecord> {
    return logAndRethrow('Error cloning template:', () =>
      postDashboard(apiPath`/dashboards/from-template/${templateId}`, { name }),
    )
  }

  async function postDashboard(path: string, body: object): Promise<DashboardRecord> {
    const knownIds = new Set(dashboards.value.map(({ id }) => id))
    const request = apiSend<object | null>('POST', path, body).then(nullIfNoRecord)
    const created = await dashboardList.send(
      request.then((answer) => answer && normalizeDashboard(answer)),
      dashboardList.add,
    )
    // If the hub responds only "OK", the new dashboard is in the list that was loaded after that.
    const dashboard = created ?? dashboards.value.findLast(({ id }) => !knownIds.has(id))
    if (!dashboard) throw new TypeError('Unexpected response from the hub')
    // If the user has signed out meanwhile, the new dashboard isn't in the list, and must not be
    // opened.
    if (dashboardList.get(dashboard.id)) await setActiveDashboard(dashboard.id)
    return dashboard
  }

  async function updateDashboard(dashboardId: string, changes: DashboardChanges): Promise<void> {
    const body = Object.fromEntries(
      changeableKeys.filter((key) => key in changes).map((key) => [key, changes[key]]),
    )
    await logAndRethrow('Error updating dashboard:', () =>
      dashboardList.send(
        apiSend<object | null>('PUT', apiPath`/dashboards/${dashboardId}`, body),
        (answer) =>
          dashboardList.update(dashboardId, answer ? normalizeDashboard(answer) : changes),
      ),
    )
    const { layoutType, layoutConfig } = changes
    if (!layoutType && !layoutConfig) return
    useSocketStore().emit('dashboard:layout:change', {
      dashboardId,
      layoutType,
      layoutConfig,
      ...eventSender(),
    })
  }

  async function deleteDashboard(dashboardId: string): Promise<void> {
    await logAndRethrow('Error deleting dashboard:', () =>
      dashboardList.send(apiDelete(apiPath`/dashboards/${dashboardId}`), () =>
        dashboardList.remove(dashboardId),
      ),
    )
    if (activeDashboardId.value !== dashboardId) return
    widgetList.clear()
    activeEditors.value = new Map()
    activeDashboardId.value = dashboards.value[0]?.id ?? null
    if (activeDashboardId.value) await widgetList.load(activeDashboardId.value)
  }

  let newestOrder: readonly string[] = []
  let lastOrderSave = Promise.resolve()

  function reorderDashboards(ids: readonly string[]): Promise<void> {
    newestOrder = ids
    for (const { id } of dashboards.value) if (!ids.includes(id)) dashboardList.remove(id)
    applyOrder(ids)
    lastOrderSave = lastOrderSave.then(() => saveOrder(ids))
    return lastOrderSave
  }

  function applyOrder(ids: readonly string[]) {
    dashboardList.applyChange(() => {
      const orderedDashboards = dashboards.value.map((dashboard) => {
        const place = ids.indexOf(dashboard.id)
        return place < 0 ? dashboard : { ...dashboard, sortOrder: place + 1 }
      })
      dashboards.value = orderedDashboards.sort((one, other) => one.sortOrder - other.sortOrder)
    })
  }

  async function saveOrder(ids: readonly string[]): Promise<void> {
    /**
     * False if the user has changed the order again. The newer order is saved next, so this save
     * can stop.
     */
    const isNewest = () => ids === newestOrder
    let firstError: unknown
    for (const [index, id] of ids.entries()) {
      if (!isNewest()) return
      try {
        await updateDashboard(id, { sortOrder: index + 1 })
      } catch (reason) {
        console.error('Failed to update sort order for dashboard', id, reason)
        firstError ??= reason
      }
    }
    if (!isNewest()) return
    // If the list was loaded from the hub while these requests were being sent, only some
    // dashboards have their new place in it. So apply the whole order again.
    if (!firstError) return applyOrder(ids)
    useToast().error(`Could not save the order: ${reasonOf(firstError)}`)
    await loadDashboards()
  }

  onSessionEnd(() => {
    listReadAt = 0
    newestOrder = []
    joinedId = null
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
    /**
     * Why the list of dashboards (`error`) or the widgets (`widgetsError`) couldn't be loaded.
     * Loading never throws, and after a failure the earlier data is still shown.
     */
    error: dashboardList.error,
    widgetsError: widgetList.error,
    dashboardData: { datapoints: {} as Record<string, unknown[]> },
    hasNoDashboards: computed(() => dashboardList.loaded.value && dashboards.value.length === 0),
    /**
     * True if the list of dashboards is so old that other users may have added or renamed
     * dashboards meanwhile.
     */
    isListStale: () => Date.now() - listReadAt > STALE_MS,
    isFromOtherHome: (dashboardId: string) => formerDashboardIds.has(dashboardId),
    wasOpenLast: (dashboardId: string) => readStored(LAST_VIEWED_KEY) === dashboardId,
    loadDashboards,
    prefetchWidgets: widgetList.prefetch,
    loadWidgets: widgetList.load,
    setActiveDashboard,
    createDashboard,
    cloneFromTemplate,
    updateDashboard,
    deleteDashboard,
    reorderDashboards,
    /**
     * `readDashboards`, `readDashboard` and `readWidget` return the hub's current data, without
     * changing what is shown.
     */
    readDashboards,
    readDashboard: (id: string) => readFromList(readDashboards, id),
    readWidget: widgetList.readWidget,
    ...widgetActions(widgetList, {
      openDashboardId,
      layoutType: () => activeDashboard.value?.layoutType,
    }),
    getZoomState: (dashboardId: string) => zoomStates.get(dashboardId) ?? null,
    setZoomState: (dashboardId: string, state: ZoomState) =>
      void zoomStates.set(dashboardId, state),
  }
})
