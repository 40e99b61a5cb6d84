import type { RouteRecordRaw } from 'vue-router'

/** Each feature names its own pages of the settings beside its screens; the frame gathers them. */
const features = import.meta.glob<{ settingsPages?: RouteRecordRaw[] }>(
  ['../**/routes.ts', '!./routes.ts'],
  { eager: true },
)

export const routes: RouteRecordRaw[] = [
  {
    path: '/settings',
    name: 'Settings',
    component: () => import('./screens/SettingsLayout.vue'),
    redirect: '/settings/_redirect',
    children: [
      ...Object.values(features).flatMap(({ settingsPages = [] }) => settingsPages),
      // Never shown: the guard leads on to the page that was viewed last.
      {
        path: '_redirect',
        name: 'SettingsRedirect',
        component: () => import('@/core/screens/NotFound.vue'),
      },
    ],
  },
]
