/*
 * Supplies routes in two lists, one with absolute paths and one whose relative path needs a parent
 * route, and loads each page when first visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/integrations', redirect: '/settings/integrations' },
  {
    path: '/integrations/:id/knx',
    name: 'IntegrationSettings',
    component: () => import('./knx/IntegrationKNX.vue'),
    props: true,
  },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'integrations',
    name: 'SettingsIntegrations',
    component: () => import('./overview/Integrations.vue'),
  },
]
