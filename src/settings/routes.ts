import type { RouteRecordRaw } from 'vue-router'

/** Collects the pages that features export as `settingsPages` from their `routes.ts`. */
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
      // This page is never shown, because the guard redirects to the settings page that was viewed
      // last.
      {
        path: '_redirect',
        name: 'SettingsRedirect',
        component: () => import('@/core/screens/NotFound.vue'),
      },
    ],
  },
]
