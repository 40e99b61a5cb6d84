import type { RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /**
     * The page has a text field at its bottom, where the assistant's floating button would cover
     * it. So the button is hidden.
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
