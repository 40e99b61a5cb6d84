/*
 * Maps the addresses under /rooms to screens inside one layout. The bare /rooms leads to a
 * placeholder route, and each screen's code is loaded when it is first needed.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  {
    path: '/rooms',
    component: () => import('./screens/RoomsLayout.vue'),
    redirect: '/rooms/_redirect',
    children: [
      {
        path: 'overview',
        name: 'RoomsOverview',
        component: () => import('./screens/RoomsOverview.vue'),
      },
      // Never shown: the navigation guard redirects to the page that was viewed last.
      {
        path: '_redirect',
        name: 'RoomsRedirect',
        component: () => import('@/core/screens/NotFound.vue'),
      },
      {
        path: ':id',
        name: 'RoomDetail',
        component: () => import('./screens/RoomDetail.vue'),
        // Hands the id over as a prop, so the screen needn't read the route.
        props: ({ params }) => ({ id: params.id }),
      },
    ],
  },
]
