import type { RouteLocation, RouteLocationRaw, Router, RouteRecordRaw } from 'vue-router'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { redirectTo } from './redirectTo'
import { isCloudMode } from './runtimeConfig'

/*
 * When a hub is reached through the cloud, the page's address contains the hub's id. So each page
 * of a home exists a second time below `/h/{hubId}`, with "Scoped" at the end of its route name.
 */

/**
 * Adds the routes below `/h/` when the user first opens a page there. Most users never do that, and
 * creating the routes would slow down each start.
 */
export function installScopedCopies(router: Router, routes: RouteRecordRaw[]) {
  const stop = router.beforeEach((to) => {
    if (!to.path.startsWith('/h/')) return true
    stop()
    for (const route of routes.filter(belongsToHome)) {
      router.addRoute(scopedRoute(route, `/h/:hubId${route.path}`))
    }
    return redirectTo(router, to, to.fullPath)
  })
}

/**
 * Adds the hub's prefix to the `href` of links, so that they can also be opened in a new tab. A new
 * tab isn't connected to a hub yet, and finds the right one only by the prefix.
 */
export function installScopedLinks(router: Router) {
  const { resolve } = router
  router.resolve = ((...target: Parameters<typeof resolve>) => {
    const resolved = resolve(...target)
    const hubId = isCloudMode() && useWebrtcStore().hubId
    if (!hubId || !belongsToHome(resolved)) return resolved
    const path = scopedPath(hubId, resolved.fullPath)
    return { ...resolved, href: router.options.history.createHref(path) }
  }) as typeof resolve
}

/** Returns the path of a home's page in cloud mode, such as `/h/{hubId}/devices`. */
export const scopedPath = (hubId: string, path: string) => `/h/${encodeURIComponent(hubId)}${path}`

function belongsToHome({ path, meta }: Pick<RouteRecordRaw, 'path' | 'meta'>): boolean {
  if (path.startsWith('/h/')) return false
  if (meta?.panelMode || meta?.playMode) return false
  return !(meta?.requiresAuth === false || meta?.hubsView || meta?.cloudView)
}

function scopedRoute(route: RouteRecordRaw, path: string): RouteRecordRaw {
  const copy = { ...route, path }
  if (route.name) copy.name = `${String(route.name)}Scoped`
  if (route.children) copy.children = route.children.map((child) => scopedRoute(child, child.path))
  if (route.redirect) copy.redirect = scopedRedirect(route.redirect)
  return copy as RouteRecordRaw
}

function scopedRedirect(redirect: NonNullable<RouteRecordRaw['redirect']>) {
  return (to: RouteLocation, from: RouteLocation): RouteLocationRaw => {
    const hubId = String(to.params.hubId)
    const target =
      typeof redirect === 'function'
        ? redirect(to, from as Parameters<typeof redirect>[1])
        : redirect
    if (typeof target === 'string') return scopedPath(hubId, target)
    if (target.path !== undefined) return { ...target, path: scopedPath(hubId, target.path) }
    return {
      ...target,
      name: `${String(target.name)}Scoped`,
      params: { ...target.params, hubId },
    }
  }
}
