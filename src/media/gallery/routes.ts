/*
 * Registers the gallery's route, whose screen is loaded on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/gallery', name: 'Gallery', component: () => import('./screens/Gallery.vue') },
]
