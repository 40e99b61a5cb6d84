/*
 * Adds the updates page to the settings, and loads its component on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'updates',
    name: 'SettingsUpdates',
    component: () => import('./screens/SettingsUpdates.vue'),
  },
]
