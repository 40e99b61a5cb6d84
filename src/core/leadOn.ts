import type { RouteLocationNormalized, RouteLocationRaw, Router } from 'vue-router'

/**
 * Has a navigation end at another place. What the address bar or Back asked for has its entry in the
 * history already: the other place takes it, since it would only ever lead on again.
 */
export function leadOn(
  router: Router,
  to: RouteLocationNormalized,
  place: string,
): RouteLocationRaw {
  const { fullPath } = to.redirectedFrom ?? to
  if (router.options.history.location !== fullPath) return place
  const { path, query, hash } = router.resolve(place)
  return { path, query, hash, replace: true }
}
