/*
 * Loads the connect screen on demand at `/connect`, without requiring sign-in, and redirects
 * `/welcome` there.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/connect',
    name: 'Connect',
    component: () => import('./screens/Connect.vue'),
    meta: { requiresAuth: false },
  },
  { path: '/welcome', redirect: '/connect', meta: { requiresAuth: false } },
]
