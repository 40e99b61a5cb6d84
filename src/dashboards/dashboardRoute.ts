import type { RouteLocationNormalizedLoaded, RouteLocationRaw } from 'vue-router'

/** Returns the route to a dashboard of the home to which the open page belongs. */
export function dashboardRoute(
  { params }: Pick<RouteLocationNormalizedLoaded, 'params'>,
  id: string,
): RouteLocationRaw {
  return params.hubId
    ? { name: 'DashboardNewScoped', params: { hubId: params.hubId, id } }
    : { name: 'DashboardNew', params: { id } }
}
