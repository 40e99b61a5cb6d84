/*
 * Lists the pages of irrigation and the pool, whose screens are loaded only when they are needed.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/irrigation', name: 'Irrigation', component: () => import('./screens/Irrigation.vue') },
  { path: '/pool', name: 'Pool', component: () => import('./screens/Pool.vue') },
]

/**
 * These paths have no leading slash, so as child routes they extend the path of their parent.
 */
export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'irrigation',
    name: 'SettingsIrrigation',
    component: () => import('./screens/SettingsIrrigation.vue'),
  },
  { path: 'pool', name: 'SettingsPool', component: () => import('./screens/SettingsPool.vue') },
]
