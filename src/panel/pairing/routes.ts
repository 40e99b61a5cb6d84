import type { RouteRecordRaw } from 'vue-router'

const meta = { requiresAuth: false, panelPairing: true, needsDevices: false }

export const routes: RouteRecordRaw[] = [
  {
    path: '/pair',
    name: 'PanelPairing',
    component: () => import('./screens/PanelPairing.vue'),
    meta,
  },
  {
    path: '/play-pair',
    name: 'PlayPairing',
    component: () => import('./screens/PlayPairing.vue'),
    meta,
  },
]
