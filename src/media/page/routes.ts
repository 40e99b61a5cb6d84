/*
 * Adds the `/media` page, whose component is loaded only when the route is opened.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/media', name: 'Media', component: () => import('./screens/Media.vue') },
]
