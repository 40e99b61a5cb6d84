/*
 * The routes of the user screens, each loaded on demand. The path in `settingsPages` is relative,
 * for nesting under a parent route.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/users', name: 'Users', component: () => import('./screens/Users.vue') },
  { path: '/users/:id', name: 'UserDetail', component: () => import('./screens/UserDetail.vue') },
]

export const settingsPages: RouteRecordRaw[] = [
  { path: 'users', name: 'SettingsUsers', component: () => import('./screens/SettingsUsers.vue') },
]
