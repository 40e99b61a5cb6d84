import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { DashboardData } from './types'
import { useDashboardStore } from './useDashboardStore'

/**
 * Returns the home's devices, rooms and other lists, which all cards get. The result only changes
 * when one of these lists changes, not with each value of a device. Otherwise all cards would be
 * rendered again all the time.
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
