/*
 * Declares the sign-in pages, the entry points that redirect, and the page for unknown addresses.
 * The screens are imported dynamically, so their code is loaded when a route first needs it. The
 * router finds this list by a glob import, so the export has to be called `routes`.
 */
import type { RouteRecordRaw } from 'vue-router'
import { scopedPath } from './scopedRoutes'

export const notFoundName = 'NotFound'

const NotFound = () => import('./screens/NotFound.vue')

export const routes: RouteRecordRaw[] = [
  {
    path: '/login',
    name: 'Login',
    component: () => import('./screens/Login.vue'),
    meta: { requiresAuth: false },
  },
  {
    path: '/register',
    name: 'Register',
    component: () => import('./screens/Register.vue'),
    meta: { requiresAuth: false },
  },
  {
    path: '/auth/callback',
    name: 'OAuthCallback',
    component: () => import('./screens/OAuthCallback.vue'),
    meta: { requiresAuth: false },
  },
  // Never shown, because the guard always redirects from here.
  { path: '/', name: 'Hubs', component: NotFound, meta: { hubsView: true } },
  {
    path: '/h/:hubId',
    redirect: ({ params }) => scopedPath(String(params.hubId), '/dashboards'),
  },
  { path: '/:path(.*)*', name: notFoundName, component: NotFound },
]
