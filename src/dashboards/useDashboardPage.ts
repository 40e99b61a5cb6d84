import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { latestWins } from '@/core/async'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { dashboardRoute } from './dashboardRoute'
import type { DashboardData } from './types'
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

  /** Made anew when a list changes, never when a value does. */
  const dashboardData = computed<DashboardData>(() => ({
    devices: entities.devices,
    rooms: entities.rooms,
    areas: entities.areas,
    scenes: entities.scenes,
    integrations: entities.integrations,
    datapoints: store.dashboardData.datapoints,
  }))

  const loads = latestWins()

  async function load() {
    const isLatest = loads()
    loading.value = true
    error.value = ''
    try {
      if (!entities.loaded) await entities.initialize()
      if (store.dashboards.length === 0) await store.loadDashboards()
      if (!isLatest()) return
      if (store.dashboards.length === 0) {
        // None at all is the moment for a first one; not knowing is an error.
        error.value = store.error ?? ''
      } else if (dashboard.value) {
        await store.setActiveDashboard(id.value)
        if (isLatest()) error.value = store.error ?? ''
      } else {
        await router.replace('/404')
      }
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading dashboard:', reason)
      error.value = (reason as Error).message || 'Failed to load dashboard'
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  watch(
    id,
    (next, previous) => {
      if (next && (next !== '_redirect' || previous === undefined)) void load()
    },
    { immediate: true },
  )
  onScopeDispose(loads.drop)

  const open = (dashboardId: string) => router.push(dashboardRoute(route, dashboardId))

  return { id, dashboard, dashboardData, loading, error, load, open }
}
