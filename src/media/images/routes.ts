/*
 * Declares the gallery settings page, whose component loads on first visit.
 */
import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'gallery',
    name: 'SettingsGallery',
    component: () => import('./screens/SettingsGallery.vue'),
  },
]
