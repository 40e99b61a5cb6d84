import {
  createRouter,
  createWebHashHistory,
  createWebHistory,
  START_LOCATION,
  type RouteRecordRaw,
} from 'vue-router'
import { closeLayersByBack } from './closeLayersByBack'
import { installGuard } from './guard'
import { isDesktopShell, isNativeApp } from './runtimeConfig'
import { installScopedCopies, installScopedLinks } from './scopedRoutes'
import { reloadWhenOutdated } from './updates'

/** Collects the routes of all features, so that a new `routes.ts` needs no import here. */
const features = import.meta.glob<{ routes?: RouteRecordRaw[] }>('../**/routes.ts', { eager: true })

const routes = Object.values(features).flatMap((feature) => feature.routes ?? [])

const inShell = isNativeApp() || isDesktopShell()

export const appRouter = createRouter({
  // The phone and desktop apps load the page from a file or a fixed address, so the route has to be
  // behind the "#".
  history: inShell ? createWebHashHistory() : createWebHistory(),
  routes,
  // The first page is at its top already, and scrolling there would only slow down the start.
  scrollBehavior: (_to, from, savedPosition) =>
    savedPosition ?? (from !== START_LOCATION && { top: 0 }),
})

installScopedCopies(appRouter, routes)
installScopedLinks(appRouter)
installGuard(appRouter)
closeLayersByBack(appRouter)
reloadWhenOutdated(appRouter)
