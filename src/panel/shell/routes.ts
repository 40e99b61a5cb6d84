/*
 * Maps `/panel` to a lazily loaded screen and `/panel/<pageId>` to a child inside it, both marked
 * with `panelMode`.
 */
import type { RouteRecordRaw } from 'vue-router'

const meta = { panelMode: true }

export const routes: RouteRecordRaw[] = [
  {
    path: '/panel',
    name: 'Panel',
    component: () => import('./PanelScreen.vue'),
    meta,
    children: [
      {
        path: ':pageId',
        name: 'PanelPage',
        component: () => import('../pages/PanelPageRouter.vue'),
        meta,
      },
    ],
  },
]
