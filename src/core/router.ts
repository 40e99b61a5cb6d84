import {
  createRouter,
  createWebHashHistory,
  createWebHistory,
  START_LOCATION,
  type RouteRecordRaw,
} from 'vue-router'
import { takeSecondTap } from '@/ui/secondTap'
import { closeLayersByBack } from './backCloses'
import { installGuard } from './guard'
import { isDesktopShell, isNativeApp } from './runtimeConfig'
import { installScopedCopies, installScopedLinks } from './scopedRoutes'
import { loadAnewWhenOutdated } from './updates'

/** Every feature brings its own routes.ts; a new one is found by itself. */
const features = import.meta.glob<{ routes?: RouteRecordRaw[] }>('../**/routes.ts', { eager: true })

const routes = Object.values(features).flatMap((feature) => feature.routes ?? [])

const inShell = isNativeApp() || isDesktopShell()

export const appRouter = createRouter({
  // The shells load the page from a file or a fixed address: there the route lives after the "#".
  history: inShell ? createWebHashHistory() : createWebHistory(),
  routes,
  // To begin with the page is at its top: telling it so would lay it out once for nothing.
  scrollBehavior: (_to, from, saved) => saved ?? (from !== START_LOCATION && { top: 0 }),
})

installScopedCopies(appRouter, routes)
installScopedLinks(appRouter)
installGuard(appRouter)
closeLayersByBack(appRouter)
loadAnewWhenOutdated(appRouter)
// From one room or photo to the next people may tap as fast as they like.
appRouter.afterEach((to, from) => {
  if (to.matched.at(-1) !== from.matched.at(-1)) takeSecondTap()
})
