/*
 * Registers the notifications page, whose component is loaded on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/notifications',
    name: 'Notifications',
    component: () => import('./screens/Notifications.vue'),
  },
]
