import type { RouteLocationNormalized, RouteLocationRaw, Router } from 'vue-router'

/**
 * Redirects a navigation to another page. If the user came by the address bar or the Back button,
 * the history has an entry for the original page already. It is replaced, because going back to it
 * would only redirect again.
 */
export function redirectTo(
  router: Router,
  to: RouteLocationNormalized,
  targetPath: string,
): RouteLocationRaw {
  const { fullPath } = to.redirectedFrom ?? to
  if (router.options.history.location !== fullPath) return targetPath
  const { path, query, hash } = router.resolve(targetPath)
  return { path, query, hash, replace: true }
}
