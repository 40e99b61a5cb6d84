/*
 * Maps the dashboard URLs to screens, each fetched on its first visit. `/dashboards` leads to the
 * id `_redirect`, for which `useDashboardPage` opens the active dashboard. The relative path in
 * `settingsPages` needs a parent route.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/dashboard',
    name: 'Dashboard',
    component: () => import('./screens/Dashboard.vue'),
    meta: { needsDevices: false },
  },
  { path: '/dashboards', redirect: '/dashboards/_redirect' },
  {
    path: '/dashboards/:id',
    name: 'DashboardNew',
    component: () => import('./screens/DashboardNew.vue'),
  },
  { path: '/charts', redirect: '/settings/charts' },
]

export const settingsPages: RouteRecordRaw[] = [
  { path: 'charts', name: 'SettingsCharts', component: () => import('./charts/Charts.vue') },
]
