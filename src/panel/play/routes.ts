import type { RouteRecordRaw } from 'vue-router'

/**
 * The app doesn't wait for the list of devices here, because each screen shows its own loading
 * state.
 */
const meta = { playMode: true, needsDevices: false }

export const routes: RouteRecordRaw[] = [
  {
    path: '/play',
    component: () => import('./screens/PlayFrame.vue'),
    redirect: '/play/media',
    meta,
    children: [
      { path: 'media', name: 'PlayMedia', component: () => import('./screens/PlayMedia.vue') },
      { path: 'clock', name: 'PlayClock', component: () => import('./screens/PlayClock.vue') },
      {
        path: 'dashboards',
        name: 'PlayDashboards',
        component: () => import('./screens/PlayDashboards.vue'),
      },
      {
        path: 'cameras',
        name: 'PlayCameras',
        component: () => import('./screens/PlayCameras.vue'),
      },
      {
        path: 'security',
        name: 'PlaySecurity',
        component: () => import('./screens/PlaySecurity.vue'),
      },
      // For an unknown path, show the first screen. A page with an error would be a dead end for a
      // remote control.
      { path: ':rest(.*)*', redirect: '/play/media' },
    ],
  },
]
