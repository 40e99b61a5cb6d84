/*
 * Adds the `/cloud` page, whose component is loaded only when the route is visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/cloud',
    name: 'Cloud',
    component: () => import('./screens/Cloud.vue'),
    meta: { cloudView: true },
  },
]
