import { nextTick, readonly, ref } from 'vue'
import type { RouteLocation, RouteLocationNormalized, Router } from 'vue-router'
import { REQUEST_TIMEOUT_MS } from './accounts'
import { apiPath } from './apiPath'
import { latestWins, withTimeout } from './async'
import { openCloudHub, openFailure } from './cloud/openCloudHub'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { redirectTo } from './redirectTo'
import { notFoundName } from './routes'
import {
  isCloudMode,
  isDesktopShell,
  isLocalMode,
  isNativeApp,
  isPanelDevice,
} from './runtimeConfig'
import { scopedPath } from './scopedRoutes'
import { signOutReason, onSessionEnd, onSessionResume } from './session'
import { readStored, writeStored } from './storage'
import { isSignedIn, useAuthStore } from './useAuthStore'
import { useTouchPanelStore } from './useTouchPanelStore'

declare module 'vue-router' {
  interface RouteMeta {
    /** False for pages that can be opened without signing in. */
    requiresAuth?: boolean
    /**
     * True for pages that list hubs. They belong to no home, so they have no copy below
     * `/h/{hubId}`.
     */
    hubsView?: boolean
    cloudView?: boolean
    /**
     * True for pages of a wall panel or a Play device, and for pairing one. They are shown without
     * the app's frame.
     */
    panelMode?: boolean
    playMode?: boolean
    panelPairing?: boolean
    /**
     * False if the page can be shown without the home's devices. If the app starts with such a
     * page, it doesn't wait until the devices are loaded.
     */
    needsDevices?: boolean
  }
}

type Route = RouteLocationNormalized
type Redirect = string | null

const SLOW_MS = 500
const isSlow = ref(false)
/** True while a navigation takes long, because a relay is being opened or the hub is slow. */
export const isNavigationSlow = readonly(isSlow)

/** True if the app has a page at this path. */
export const hasScreen = (router: Router, path: string): boolean =>
  !String(router.resolve(path).name).startsWith(notFoundName)

/**
 * Checks before each navigation whether the user may open the page. The steps run in the order of
 * `redirectFor`, and the first one that returns a path redirects there.
 */
export function installGuard(router: Router): void {
  const pageExists = (path: string) => hasScreen(router, path)
  const latest = latestWins()

  router.beforeEach(async (to, from) => {
    const isLatest = latest()
    const setSlow = (slow: boolean) => isLatest() && (isSlow.value = slow)
    setSlow(false)
    const timer = setTimeout(setSlow, SLOW_MS, true)
    try {
      const redirectPath = await redirectFor(to, from)
      // If the user has navigated elsewhere meanwhile, don't redirect. The router cancels this
      // outdated navigation itself.
      return redirectPath === null || !isLatest() || redirectTo(router, to, redirectPath)
    } finally {
      clearTimeout(timer)
      setSlow(false)
    }
  })

  async function redirectFor(to: Route, from: Route): Promise<Redirect> {
    // First find out whether this device is a panel, because a panel stays on its own pages, even
    // if a user is signed in on it.
    await useTouchPanelStore()
      .restoreState()
      .catch((reason) => console.error('[Router] The pairing could not be read:', reason))
    if (isPanelDevice()) {
      if (isDeviceScreen(to) || to.meta.panelPairing) return null
      const startPath = startPathOfPanel()
      if (startPath && !to.path.startsWith(startPath)) return startPath
    }
    return (
      pairedDeviceStep(to) ??
      (await relayStep(to, from)) ??
      signInStep(to) ??
      entranceStep(to) ??
      lastViewedStep(to, pageExists) ??
      (await dashboardStep(to)) ??
      cloudStep(to)
    )
  }

  router.afterEach((to, _from, failure) => {
    if (!failure) rememberPage(to.path)
  })

  // When the session ends while a page is open, navigate to that page again. The guard then
  // redirects to a page where the user can sign in.
  let interruptedRoute: RouteLocation = router.resolve('/')
  const navigateAgain = ({ path, query, hash }: RouteLocation) =>
    router.replace({ path, query, hash, force: true })
  onSessionEnd(async () => {
    await nextTick()
    const { meta, params, redirectedFrom } = router.currentRoute.value
    // The user may still be signed in to the cloud account, but can't open this home any more. The
    // guard then redirects to the list of homes, which shows the reason.
    const isHomeLost = params.hubId && !useWebrtcStore().hubId
    if (meta.requiresAuth === false || (isSignedIn() && !isHomeLost)) return
    // Remember the page to which the user returns later. If the user was redirected to the list of
    // homes because a home couldn't be reached, this is the home's page. Otherwise it is the page
    // in the address bar. `currentRoute` can't be used, because it is empty until the first page is
    // shown.
    const isHomeMissed = meta.cloudView && redirectedFrom?.path.startsWith('/h/')
    interruptedRoute = isHomeMissed
      ? redirectedFrom!
      : router.resolve(router.options.history.location)
    // The user wanted to open a public page, such as `/register`, but was redirected because they
    // seemed to be signed in. Their session has expired, so open that page now.
    const isOpen = signOutReason.value && redirectedFrom?.meta.requiresAuth === false
    await navigateAgain(isOpen ? redirectedFrom : interruptedRoute)
  })
  // When the session continues by itself, return to the page where it was interrupted.
  onSessionResume(() => {
    if (router.currentRoute.value.path === signInPath()) void navigateAgain(interruptedRoute)
  })
}

const isDeviceScreen = ({ meta }: Route) => Boolean(meta.panelMode || meta.playMode)

/**
 * Returns the start page of a phone or tablet that serves as a wall panel. Null if it is paired,
 * but has left panel mode.
 */
function startPathOfPanel(): string | null {
  const panel = useTouchPanelStore()
  if (panel.isPlayMode) return '/play'
  if (panel.isPanelMode) return '/panel'
  return panel.isPaired ? null : '/pair'
}

/**
 * Keeps a paired device on the panel's pages. This is for browsers and the desktop app. In the
 * phone app, `redirectFor` has already done so.
 */
function pairedDeviceStep(to: Route): Redirect {
  const panel = useTouchPanelStore()
  if (panel.isPairingEnded && to.meta.panelPairing) return null
  if (panel.isPlayMode) return to.meta.playMode ? null : '/play'
  if (panel.isPanelMode) return to.path.startsWith('/panel') ? null : '/panel/devices'
  return null
}

/**
 * Opens the relay that the pages of a cloud hub need, for example after a reload. If the user only
 * changes to another page of the same home, the page opens at once, even if the relay was lost, for
 * example in a tunnel. The relay then reconnects by itself.
 */
async function relayStep({ params }: Route, from: Route): Promise<Redirect> {
  if (typeof params.hubId !== 'string' || !useAuthStore().isCloudAuthenticated) return null
  if (from.params.hubId === params.hubId && useWebrtcStore().hubId === params.hubId) return null
  try {
    await openCloudHub(params.hubId)
    return null
  } catch (reason) {
    openFailure.value = { hubId: params.hubId, reason: reason as Error }
    return '/cloud'
  }
}

function signInStep(to: Route): Redirect {
  if (to.meta.requiresAuth === false || isSignedIn()) return null
  if (isDeviceScreen(to) && useTouchPanelStore().isPaired) return null
  return signInPath()
}

/**
 * Returns the path where users sign in. In the phone and desktop apps they choose a hub first. In a
 * browser, they sign in to the hub that serves the page.
 */
export const signInPath = () => (isNativeApp() || isDesktopShell() ? '/connect' : '/login')

/** Redirects signed-in users from the sign-in and registration pages, and from `/`. */
function entranceStep({ path }: Route): Redirect {
  const isForm = path === '/login' || path === '/register'
  if (!(isForm || path === '/') || !isSignedIn()) return null
  return isCloudMode() || (isForm && !isLocalMode()) ? '/cloud' : '/dashboards/_redirect'
}

/**
 * Redirects paths such as `/settings/_redirect` to the page of that section that was viewed last.
 */
function lastViewedStep(to: Route, pageExists: (path: string) => boolean): Redirect {
  for (const [section, { key, pages }] of Object.entries(sections)) {
    if (!to.path.includes(`${section}/_redirect`)) continue
    const pathOf = (page: string) => withHubPrefix(to, `${section}/${page}`)
    const candidates = [readStored(key) ?? '', ...pages].filter(Boolean).map(pathOf)
    return candidates.find(pageExists) ?? pathOf(pages[0]!)
  }
  return null
}

const sections = {
  '/settings': { key: 'lastViewedSettingsPage', pages: ['integrations', 'system'] },
  '/rooms': { key: 'lastViewedRoomsPage', pages: ['overview'] },
}

function rememberPage(path: string) {
  for (const [section, { key }] of Object.entries(sections)) {
    const page = path.split(`${section}/`)[1]?.split('/')[0]
    if (page && page !== '_redirect') writeStored(key, page)
  }
}

/** Adds the prefix `/h/{hubId}` to a path if the requested page has it. */
const withHubPrefix = ({ params }: Route, path: string) =>
  typeof params.hubId === 'string' ? scopedPath(params.hubId, path) : path

async function dashboardStep(to: Route): Promise<Redirect> {
  if (!to.path.endsWith('/dashboards/_redirect')) return null
  // Import the store only when it is needed, so that other pages open without loading it.
  const { useDashboardStore } = await import('@/dashboards/useDashboardStore')
  const store = useDashboardStore()
  if (store.dashboards.length === 0) await withTimeout(REQUEST_TIMEOUT_MS, store.loadDashboards())
  const lastViewedId = readStored('lastViewedDashboard')
  const { id } =
    store.dashboards.find((board) => board.id === lastViewedId) ?? store.dashboards[0] ?? {}
  return id ? withHubPrefix(to, apiPath`/dashboards/${id}`) : null
}

/**
 * Redirects to the same page below `/h/{hubId}`, where all pages of a home are in cloud mode. If no
 * hub is open, redirects to the list of homes.
 */
function cloudStep(to: Route): Redirect {
  const { requiresAuth, hubsView, cloudView } = to.meta
  if (!isCloudMode() || requiresAuth === false || hubsView || cloudView) return null
  if (isDeviceScreen(to) || to.params.hubId) return null
  const { hubId } = useWebrtcStore()
  return hubId ? scopedPath(hubId, to.fullPath) : '/cloud'
}
