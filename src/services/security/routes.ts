/*
 * Lists the routes of the security page and its settings page, whose components load on first
 * visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/security', name: 'Security', component: () => import('./screens/Security.vue') },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'security',
    name: 'SettingsSecurity',
    component: () => import('./screens/SettingsSecurity.vue'),
  },
]
