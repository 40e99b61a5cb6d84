import type { RouteLocationNormalizedLoaded, RouteLocationRaw } from 'vue-router'

/**
 * Returns the route to a dashboard. If the current URL names a home (`hubId`), the route names the
 * same home.
 */
export function dashboardRoute(
  { params }: Pick<RouteLocationNormalizedLoaded, 'params'>,
  id: string,
): RouteLocationRaw {
  return params.hubId
    ? { name: 'DashboardNewScoped', params: { hubId: params.hubId, id } }
    : { name: 'DashboardNew', params: { id } }
}
