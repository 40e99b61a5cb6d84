import { whenever } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { latestWins } from '@/core/async'
import { hubOnline, onHubConnect } from '@/core/hubEvents'
import { onReturn } from '@/core/onReturn'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { dashboardRoute } from './dashboardRoute'
import { useDashboardData } from './useDashboardData'
import { useDashboardStore } from './useDashboardStore'

/** Loads the dashboard that the address names, and follows when it names another. */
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

  const loads = latestWins()

  async function load() {
    const isLatest = loads()
    loading.value = true
    error.value = ''
    try {
      // All at once: a hub that is far away would be waited for three times.
      if (id.value !== '_redirect') store.expectWidgets(id.value)
      const isKnown = Boolean(dashboard.value)
      const list = isKnown && !store.isListStale() ? null : store.loadDashboards()
      // A dashboard that isn't known yet may be new.
      await Promise.all([entities.initialize(), isKnown ? null : list])
      if (isLatest()) await show(isLatest)
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading dashboard:', reason)
      error.value = (reason as Error).message || 'Failed to load dashboard'
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  async function show(isLatest: () => boolean) {
    if (dashboard.value) {
      // Without live events the home is only as new as its last reading.
      if (!hubOnline.value && entities.isStale()) void entities.refresh()
      await store.setActiveDashboard(id.value)
      if (isLatest()) error.value = store.widgetsError ?? ''
    } else if (store.error) {
      error.value = store.error
    } else if (id.value === '_redirect') {
      // Without any dashboard this is the place for a first one.
      if (store.activeDashboardId)
        await router.replace(dashboardRoute(route, store.activeDashboardId))
    } else if (store.dashboards.length > 0) {
      // An address in a shell names no home: Back may ask for a dashboard of the one before. And the
      // one that was open here when the page was closed may have been deleted since.
      const wasThere = store.wasElsewhere(id.value) || store.wasOpenLast(id.value)
      await router.replace(wasThere ? dashboardRoute(route, '_redirect') : '/404')
    }
  }

  // A tablet on a wall has nobody to press "Retry".
  const loadAgain = () => {
    if (error.value && !loading.value) void load()
  }
  onHubConnect(loadAgain)
  // The stores ask a hub that was busy again by themselves.
  whenever(() => !(store.error ?? store.widgetsError ?? entities.error), loadAgain)

  // No event tells of a new dashboard.
  onReturn(store.loadDashboards, 60_000)
  // Somebody else has made the first one.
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
  onScopeDispose(loads.drop)

  // Deleted, here or on another device: there is another one to show.
  watch(dashboard, (now, before) => {
    const next = store.dashboards[0]
    if (!now && next && before?.id === id.value) void router.replace(dashboardRoute(route, next.id))
  })

  const open = (dashboardId: string) => router.push(dashboardRoute(route, dashboardId))

  return { id, dashboard, dashboardData, loading, error, load, open }
}
