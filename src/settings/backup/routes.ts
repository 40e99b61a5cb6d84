/*
 * Defines the backup page's route, whose component loads when it is visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'backup',
    name: 'SettingsBackup',
    component: () => import('./screens/SettingsBackup.vue'),
  },
]
