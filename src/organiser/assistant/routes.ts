import type { RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** One writes at the foot of this page, where the assistant's button would be in the way. */
    hasComposer?: boolean
  }
}

export const routes: RouteRecordRaw[] = [
  {
    path: '/agent',
    name: 'Agent',
    component: () => import('./screens/Agent.vue'),
    meta: { hasComposer: true },
  },
]

export const settingsPages: RouteRecordRaw[] = [
  { path: 'agent', name: 'SettingsAgent', component: () => import('./screens/SettingsAgent.vue') },
]
