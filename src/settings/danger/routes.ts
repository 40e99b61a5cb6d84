/*
 * Defines the danger zone's route, whose component loads when it is visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'danger',
    name: 'SettingsDanger',
    component: () => import('./screens/SettingsDangerZone.vue'),
  },
]
