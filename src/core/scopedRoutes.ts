import type { RouteLocation, RouteLocationRaw, Router, RouteRecordRaw } from 'vue-router'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { leadOn } from './leadOn'
import { isCloudMode } from './runtimeConfig'

/*
 * A hub that is reached through the cloud has its id in the address: every screen of a home
 * exists a second time below `/h/{hubId}`, under its name followed by "Scoped".
 */

/** Most people never go there: the copies, which each start would feel, are made when somebody does. */
export function installScopedCopies(router: Router, routes: RouteRecordRaw[]) {
  const stop = router.beforeEach((to) => {
    if (!to.path.startsWith('/h/')) return true
    stop()
    for (const route of routes.filter(belongsToHome)) {
      router.addRoute(scoped(route, `/h/:hubId${route.path}`))
    }
    return leadOn(router, to, to.fullPath)
  })
}

/** Here the guard leads a link to its home; in a new tab only the link's address can. */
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

/** A path as it reads below the hub's prefix. */
export const scopedPath = (hubId: string, path: string) => `/h/${encodeURIComponent(hubId)}${path}`

function belongsToHome({ path, meta }: Pick<RouteRecordRaw, 'path' | 'meta'>): boolean {
  if (path.startsWith('/h/')) return false
  if (meta?.panelMode || meta?.playMode) return false
  return !(meta?.requiresAuth === false || meta?.hubsView || meta?.cloudView)
}

function scoped(route: RouteRecordRaw, path: string): RouteRecordRaw {
  const copy = { ...route, path }
  if (route.name) copy.name = `${String(route.name)}Scoped`
  if (route.children) copy.children = route.children.map((child) => scoped(child, child.path))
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
