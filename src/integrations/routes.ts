import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/integrations/:id/knx',
    name: 'IntegrationSettings',
    component: () => import('./knx/IntegrationKNX.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/matter',
    name: 'IntegrationMatter',
    component: () => import('./matter/IntegrationMatter.vue'),
    props: true,
  },
]
