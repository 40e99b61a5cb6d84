/*
 * Registers the map page, whose screen is loaded on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/map',
    name: 'Map',
    component: () => import('./screens/Map.vue'),
  },
]
