/*
 * Registers the People screen, whose code loads on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/people',
    name: 'People',
    component: () => import('./screens/People.vue'),
    meta: { hasComposer: true },
  },
]
