/*
 * Adds the routines page, whose component loads only when it is visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'routines',
    name: 'SettingsRoutines',
    component: () => import('./screens/Routines.vue'),
  },
]
