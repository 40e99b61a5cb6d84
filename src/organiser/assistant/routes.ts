import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/agent', name: 'Agent', component: () => import('./screens/Agent.vue') },
]
