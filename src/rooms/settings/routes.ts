/*
 * Describes the settings page for devices, loaded on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'devices',
    name: 'SettingsDevices',
    component: () => import('./screens/SettingsDevices.vue'),
  },
]
