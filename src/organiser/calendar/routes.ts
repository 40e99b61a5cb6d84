/*
 * Maps `/calendar` to its screen, whose code loads on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/calendar',
    name: 'Calendar',
    component: () => import('./screens/Calendar.vue'),
  },
]
