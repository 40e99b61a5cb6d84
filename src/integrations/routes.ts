import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/integrations/:id/knx',
    name: 'IntegrationSettings',
    component: () => import('./knx/IntegrationKNX.vue'),
    props: true,
  },
  {
    path: '/integrations/:id/datapoints',
    name: 'IntegrationDatapoints',
    component: () => import('./datapoints/IntegrationDatapoints.vue'),
    props: true,
  },
]
