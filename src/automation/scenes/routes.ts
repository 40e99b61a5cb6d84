/*
 * Redirects `/scenes` to the settings, whose scenes page is loaded when first visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [{ path: '/scenes', redirect: '/settings/scenes' }]

export const settingsPages: RouteRecordRaw[] = [
  { path: 'scenes', name: 'SettingsScenes', component: () => import('./screens/Scenes.vue') },
]
