/*
 * Adds the shopping page, whose code is loaded on the first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/shopping',
    name: 'Shopping',
    component: () => import('./screens/Shopping.vue'),
    meta: { hasComposer: true },
  },
]
