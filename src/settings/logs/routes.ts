/*
 * Adds the logs page to the settings, and loads its component on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  { path: 'logs', name: 'SettingsLogs', component: () => import('./screens/SettingsLogs.vue') },
]
