/*
 * Adds the account page, whose code loads on demand.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/account', name: 'Account', component: () => import('./screens/Account.vue') },
]
