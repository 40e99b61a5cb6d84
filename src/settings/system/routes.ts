/*
 * Adds the system page to the settings, and loads its component on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'system',
    name: 'SettingsSystem',
    component: () => import('./screens/SettingsSystem.vue'),
  },
]
