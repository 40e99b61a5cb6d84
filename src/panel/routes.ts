/*
 * Declares the route of the editor for a single panel under its full path, and a settings page
 * whose relative path needs a parent route.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/settings/touch/:id',
    name: 'SettingsTouchPanelEditor',
    component: () => import('./editor/screens/TouchPanelEditor.vue'),
    props: ({ params }) => ({ panelId: params.id }),
    meta: { hasComposer: true },
  },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'touch',
    name: 'SettingsTouch',
    component: () => import('./admin/screens/SettingsTouch.vue'),
  },
]
