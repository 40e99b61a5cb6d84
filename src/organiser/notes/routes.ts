/*
 * Maps `/notes` to its screen, which loads on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/notes', name: 'Notes', component: () => import('./screens/Notes.vue') },
]
