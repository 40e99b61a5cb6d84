import type { RouteRecordRaw } from 'vue-router'

export const settingsPages: RouteRecordRaw[] = [
  { path: 'scenes', name: 'SettingsScenes', component: () => import('./screens/Scenes.vue') },
]
