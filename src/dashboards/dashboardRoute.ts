import type { RouteLocationNormalizedLoaded, RouteLocationRaw } from 'vue-router'

/** The page of a dashboard, in the same home as the page that is open. */
export function dashboardRoute(
  { params }: Pick<RouteLocationNormalizedLoaded, 'params'>,
  id: string,
): RouteLocationRaw {
  return params.hubId
    ? { name: 'DashboardNewScoped', params: { hubId: params.hubId, id } }
    : { name: 'DashboardNew', params: { id } }
}
