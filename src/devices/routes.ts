/*
 * Maps `/devices` to its screen, whose code loads on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/devices', name: 'Devices', component: () => import('./screens/Devices.vue') },
]
