import { whenever } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { latestWins } from '@/core/async'
import { hubOnline, onHubConnect } from '@/core/hubEvents'
import { refreshWhenVisible } from '@/core/refreshWhenVisible'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { dashboardRoute } from './dashboardRoute'
import { useDashboardData } from './useDashboardData'
import { useDashboardStore } from './useDashboardStore'

/** Loads the dashboard that the URL names, and another one when the URL changes. */
export function useDashboardPage() {
  const route = useRoute()
  const router = useRouter()
  const store = useDashboardStore()
  const entities = useEntitiesStore()

  const loading = ref(true)
  const error = ref('')
  const id = computed(() => String(route.params.id ?? ''))
  const dashboard = computed(() => store.dashboards.find((item) => item.id === id.value))

  const dashboardData = useDashboardData()

  const latest = latestWins()

  async function load() {
    const isLatest = latest()
    loading.value = true
    error.value = ''
    try {
      // Request the widgets, the list of dashboards and the home's data at the same time. One after
      // the other, they would take three times as long with a distant hub.
      if (id.value !== '_redirect') store.prefetchWidgets(id.value)
      const isKnown = Boolean(dashboard.value)
      const list = isKnown && !store.isListStale() ? null : store.loadDashboards()
      // If this dashboard isn't in the list yet, it may be new, so wait for the new list. Otherwise
      // show the dashboard without waiting.
      await Promise.all([entities.initialize(), isKnown ? null : list])
      if (isLatest()) await showDashboard(isLatest)
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading dashboard:', reason)
      error.value = (reason as Error).message || 'Failed to load dashboard'
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  async function showDashboard(isLatest: () => boolean) {
    if (dashboard.value) {
      // While there are no live events, the home's data may be outdated, so load it again.
      if (!hubOnline.value && entities.isStale()) void entities.refresh()
      await store.setActiveDashboard(id.value)
      if (isLatest()) error.value = store.widgetsError ?? ''
    } else if (store.error) {
      error.value = store.error
    } else if (id.value === '_redirect') {
      // If the home has no dashboard, stay here: the page then offers to create the first one.
      if (store.activeDashboardId)
        await router.replace(dashboardRoute(route, store.activeDashboardId))
    } else if (store.dashboards.length > 0) {
      // The dashboard isn't in this home's list. If it was the last open dashboard, it has been
      // deleted, so open another one. Do the same if the dashboard belongs to another home: in the
      // native apps, URLs don't name the home, so after a change of homes, Back leads to a
      // dashboard of the former home. In all other cases, show "Page not found".
      const existedBefore = store.isFromOtherHome(id.value) || store.wasOpenLast(id.value)
      await router.replace(existedBefore ? dashboardRoute(route, '_redirect') : '/404')
    }
  }

  // Load again after an error, because on a wall panel there is nobody to press "Retry".
  const loadAgain = () => {
    if (error.value && !loading.value) void load()
  }
  onHubConnect(loadAgain)
  // If the hub was busy, the stores send their failed requests again by themselves. When these have
  // succeeded, load the page again, so that its error disappears.
  whenever(() => !(store.error ?? store.widgetsError ?? entities.error), loadAgain)

  // There is no event for new dashboards, so load the list again every minute.
  refreshWhenVisible(store.loadDashboards, 60_000)
  // If the home had no dashboard and another user creates the first one, open it.
  whenever(
    () => store.dashboards.length > 0,
    () => {
      if (!loading.value) void load()
    },
  )

  watch(
    id,
    (next, previous) => {
      if (next && (next !== '_redirect' || previous === undefined)) void load()
    },
    { immediate: true },
  )
  onScopeDispose(latest.drop)

  // If the open dashboard was deleted, here or on another device, show the first of the remaining
  // dashboards.
  watch(dashboard, (now, before) => {
    const firstDashboard = store.dashboards[0]
    if (!now && firstDashboard && before?.id === id.value)
      void router.replace(dashboardRoute(route, firstDashboard.id))
  })

  const open = (dashboardId: string) => router.push(dashboardRoute(route, dashboardId))

  return { id, dashboard, dashboardData, loading, error, load, open }
}
