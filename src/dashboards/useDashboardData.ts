import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { DashboardData } from './types'
import { useDashboardStore } from './useDashboardStore'

/** What every card is given of the home: made anew when a list changes, never when a value does. */
export function useDashboardData() {
  const entities = useEntitiesStore()
  const { dashboardData } = useDashboardStore()
  return computed<DashboardData>(() => ({
    devices: entities.devices,
    rooms: entities.rooms,
    areas: entities.areas,
    scenes: entities.scenes,
    integrations: entities.integrations,
    datapoints: dashboardData.datapoints,
  }))
}
