/*
 * Declares the lazily loaded energy pages. The settings path has no leading slash, so it needs a
 * parent route.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/energy', name: 'Energy', component: () => import('./screens/Energy.vue') },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'energy',
    name: 'SettingsEnergy',
    component: () => import('./screens/SettingsEnergy.vue'),
  },
]
