import type { RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /**
     * The page has a text field at its bottom. The assistant's floating button is hidden there,
     * because it would cover the field.
     */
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
