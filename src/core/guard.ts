import { nextTick, readonly, ref } from 'vue'
import type { RouteLocation, RouteLocationNormalized, Router } from 'vue-router'
import { PATIENCE_MS } from './accounts'
import { apiPath } from './apiPath'
import { latestWins, within } from './async'
import { openCloudHub, unreached } from './cloud/openCloudHub'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { leadOn } from './leadOn'
import { notFoundName } from './routes'
import {
  isCloudMode,
  isDesktopShell,
  isLocalMode,
  isNativeApp,
  isPanelDevice,
} from './runtimeConfig'
import { scopedPath } from './scopedRoutes'
import { endedBy, onSessionEnd, onSessionReturn } from './session'
import { readStored, writeStored } from './storage'
import { isSignedIn, useAuthStore } from './useAuthStore'
import { useTouchPanelStore } from './useTouchPanelStore'

declare module 'vue-router' {
  interface RouteMeta {
    /** Screens need a signed-in person unless this says false. */
    requiresAuth?: boolean
    /** The place where hubs are listed: it belongs to no single home. */
    hubsView?: boolean
    cloudView?: boolean
    /** A screen of a wall panel, of a Play device, or of their pairing: drawn without the frame. */
    panelMode?: boolean
    playMode?: boolean
    panelPairing?: boolean
    /** `false`: as a first screen it doesn't wait for the home's devices. */
    needsDevices?: boolean
  }
}

type Target = RouteLocationNormalized
type Verdict = string | null

const SLOW_MS = 500
const isSlow = ref(false)
/** Which page to show takes long to tell: a relay is being opened, or the hub is slow. */
export const awaitsHome = readonly(isSlow)

/** Whether this client has a screen at a path. */
export const hasScreen = (router: Router, path: string): boolean =>
  !String(router.resolve(path).name).startsWith(notFoundName)

/** Decides before each navigation who may go where: the first step that answers, in this order. */
export function installGuard(router: Router): void {
  const answered = (path: string) => hasScreen(router, path)
  const latest = latestWins()

  router.beforeEach(async (to, from) => {
    const isLatest = latest()
    const tell = (slow: boolean) => isLatest() && (isSlow.value = slow)
    tell(false)
    const timer = setTimeout(tell, SLOW_MS, true)
    try {
      const place = await placeFor(to, from)
      // Whoever has gone elsewhere meanwhile is not called back: the router drops what it may go on with.
      return place === null || !isLatest() || leadOn(router, to, place)
    } finally {
      clearTimeout(timer)
      tell(false)
    }
  })

  async function placeFor(to: Target, from: Target): Promise<Verdict> {
    // A panel is one from its first screen on, whoever else is signed in.
    await useTouchPanelStore()
      .restoreState()
      .catch((reason) => console.error('[Router] The pairing could not be read:', reason))
    if (isPanelDevice()) {
      if (isDeviceScreen(to) || to.meta.panelPairing) return null
      const place = placeOfPanelDevice()
      if (place && !to.path.startsWith(place)) return place
    }
    return (
      pairedDeviceStep(to) ??
      (await relayStep(to, from)) ??
      signInStep(to) ??
      entranceStep(to) ??
      lastViewedStep(to, answered) ??
      (await dashboardStep(to)) ??
      cloudStep(to)
    )
  }

  router.afterEach((to, _from, failure) => {
    if (!failure) rememberPage(to.path)
  })

  // Whoever is signed out while a page is open is led away from it.
  let left: RouteLocation = router.resolve('/')
  const decideAnew = ({ path, query, hash }: RouteLocation) =>
    router.replace({ path, query, hash, force: true })
  onSessionEnd(async () => {
    await nextTick()
    const { meta, params, redirectedFrom } = router.currentRoute.value
    // The list of homes tells why one can't be opened any more.
    const isHomeLost = params.hubId && !useWebrtcStore().hubId
    if (meta.requiresAuth === false || (isSignedIn() && !isHomeLost)) return
    // The first page may not be there yet, or the list of hubs in place of a home out of reach.
    const isHomeMissed = meta.cloudView && redirectedFrom?.path.startsWith('/h/')
    left = isHomeMissed ? redirectedFrom! : router.resolve(router.options.history.location)
    // A sign-in that had run out led away from a page that is there for anybody.
    const isOpen = endedBy.value && redirectedFrom?.meta.requiresAuth === false
    await decideAnew(isOpen ? redirectedFrom : left)
  })
  // A sign-in that goes on by itself goes on where it was.
  onSessionReturn(() => {
    if (router.currentRoute.value.path === entrance()) void decideAnew(left)
  })
}

const isDeviceScreen = ({ meta }: Target) => Boolean(meta.panelMode || meta.playMode)

/** Where a phone or tablet that serves as a wall panel belongs. */
function placeOfPanelDevice(): string | null {
  const panel = useTouchPanelStore()
  if (panel.isPlayMode) return '/play'
  if (panel.isPanelMode) return '/panel'
  return panel.isPaired ? null : '/pair'
}

/** A browser, too, can be paired: then it stays on the screens that it is there for. */
function pairedDeviceStep(to: Target): Verdict {
  const panel = useTouchPanelStore()
  if (panel.isForgotten && to.meta.panelPairing) return null
  if (panel.isPlayMode) return to.meta.playMode ? null : '/play'
  if (panel.isPanelMode) return to.path.startsWith('/panel') ? null : '/panel/devices'
  return null
}

/**
 * A page of a cloud hub needs its relay, which opens anew after a reload. Whoever is in that home
 * already isn't thrown out by a tunnel: there a lost relay returns by itself.
 */
async function relayStep({ params }: Target, from: Target): Promise<Verdict> {
  if (typeof params.hubId !== 'string' || !useAuthStore().isCloudAuthenticated) return null
  if (from.params.hubId === params.hubId && useWebrtcStore().hubId === params.hubId) return null
  try {
    await openCloudHub(params.hubId)
    return null
  } catch (reason) {
    unreached.value = { hubId: params.hubId, reason: reason as Error }
    return '/cloud'
  }
}

function signInStep(to: Target): Verdict {
  if (to.meta.requiresAuth === false || isSignedIn()) return null
  if (isDeviceScreen(to) && useTouchPanelStore().isPaired) return null
  return entrance()
}

/** Where people come in: a shell asks for the hub first, a page is served by its own. */
export const entrance = () => (isNativeApp() || isDesktopShell() ? '/connect' : '/login')

/** Signing in leads on, and so does the bare address. */
function entranceStep({ path }: Target): Verdict {
  const isForm = path === '/login' || path === '/register'
  if (!(isForm || path === '/') || !isSignedIn()) return null
  return isCloudMode() || (isForm && !isLocalMode()) ? '/cloud' : '/dashboards/_redirect'
}

/** `_redirect` stands for the page of a section that was viewed last. */
function lastViewedStep(to: Target, answered: (path: string) => boolean): Verdict {
  for (const [section, { key, pages }] of Object.entries(sections)) {
    if (!to.path.includes(`${section}/_redirect`)) continue
    const below = (page: string) => inHome(to, `${section}/${page}`)
    const wanted = [readStored(key) ?? '', ...pages].filter(Boolean).map(below)
    return wanted.find(answered) ?? below(pages[0]!)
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

/** The same path, below the hub's prefix when the target is. */
const inHome = ({ params }: Target, path: string) =>
  typeof params.hubId === 'string' ? scopedPath(params.hubId, path) : path

async function dashboardStep(to: Target): Promise<Verdict> {
  if (!to.path.endsWith('/dashboards/_redirect')) return null
  // Fetched when it is first needed.
  const { useDashboardStore } = await import('@/dashboards/useDashboardStore')
  const store = useDashboardStore()
  if (store.dashboards.length === 0) await within(PATIENCE_MS, store.loadDashboards())
  const last = readStored('lastViewedDashboard')
  const { id } = store.dashboards.find((board) => board.id === last) ?? store.dashboards[0] ?? {}
  return id ? inHome(to, apiPath`/dashboards/${id}`) : null
}

/** In cloud mode each screen of a home stands below the hub that the relay leads to. */
function cloudStep(to: Target): Verdict {
  const { requiresAuth, hubsView, cloudView } = to.meta
  if (!isCloudMode() || requiresAuth === false || hubsView || cloudView) return null
  if (isDeviceScreen(to) || to.params.hubId) return null
  const { hubId } = useWebrtcStore()
  return hubId ? scopedPath(hubId, to.fullPath) : '/cloud'
}
