/*
 * Maps `/intercom` to its screen, which is loaded on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/intercom',
    name: 'Intercom',
    component: () => import('./contacts/screens/IntercomContacts.vue'),
  },
]
