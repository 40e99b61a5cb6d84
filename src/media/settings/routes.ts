/*
 * Declares the media settings page; its path has no leading slash, so it belongs under a parent
 * route.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  { path: 'media', name: 'SettingsMedia', component: () => import('./screens/SettingsMedia.vue') },
]
