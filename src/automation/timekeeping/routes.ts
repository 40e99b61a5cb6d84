/*
 * Maps three paths to their screens, each loaded by a dynamic import when its route is first
 * visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/alarms', name: 'Alarms', component: () => import('./screens/Alarms.vue') },
  { path: '/timers', name: 'Timers', component: () => import('./screens/Timers.vue') },
  { path: '/reminders', name: 'Reminders', component: () => import('./screens/Reminders.vue') },
]
