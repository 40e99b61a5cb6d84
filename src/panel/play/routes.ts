import type { RouteRecordRaw } from 'vue-router'

/** Each screen shows for itself what it waits for. */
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
      // Nobody is to be stranded with a remote in his hand.
      { path: ':rest(.*)*', redirect: '/play/media' },
    ],
  },
]
