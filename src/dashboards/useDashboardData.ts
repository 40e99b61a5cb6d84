import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { DashboardData } from './types'
import { useDashboardStore } from './useDashboardStore'

/**
 * Returns the data of the home for all cards. It changes with the lists of the home, not with each
 * value of a device, so that cards aren't rendered again all the time.
 */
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
