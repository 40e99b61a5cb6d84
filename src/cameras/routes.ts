import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/cameras',
    name: 'Cameras',
    component: () => import('./page/screens/Cameras.vue'),
    // The timeline stands at its foot.
    meta: { hasComposer: true },
  },
  {
    path: '/cameras/:id/live',
    name: 'CameraLive',
    component: () => import('./live/CameraLive.vue'),
    props: true,
  },
]

export const settingsPages: RouteRecordRaw[] = [
  {
    path: 'cameras',
    name: 'SettingsCameras',
    component: () => import('./settings/SettingsCameras.vue'),
  },
  {
    path: 'streaming',
    name: 'StreamingSettings',
    component: () => import('./settings/streaming/StreamingSettings.vue'),
  },
]
