import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/cameras',
    name: 'Cameras',
    component: () => import('./page/screens/Cameras.vue'),
    // The timeline stands at its foot.
    meta: { hasComposer: true },
  },
]
