/*
 * Declares the routes of the camera pages and of their settings. The code of a page loads only
 * when its route is first visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/cameras',
    name: 'Cameras',
    component: () => import('./page/screens/Cameras.vue'),
    // Hides the assistant's button, which would cover the playback timeline.
    meta: { hasComposer: true },
  },
  {
    path: '/cameras/:id/live',
    name: 'CameraLive',
    component: () => import('./live/CameraLive.vue'),
    props: true,
  },
]

/**
 * These paths have no leading slash, so they need a parent route to be nested under.
 */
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
