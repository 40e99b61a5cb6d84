import type { Router } from 'vue-router'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import { isPageCovered } from '@/ui/useIsVisible'
import { afterFirstScreen } from './firstScreen'
import { onHubConnect } from './hubEvents'
import {
  trackEditing,
  hasOngoingActivity,
  hasTypedInput,
  wouldLoseInput,
  hasOpenEdit,
} from './pageInUse'
import { isPageUnloading } from './pageUnloading'
import { tabStorage, readStored, writeStored } from './storage'

/*
 * Pages stay open for months, and the hub is updated meanwhile. The files of screens that weren't
 * loaded yet are then gone, because they belong to the old build. So the page is reloaded at the
 * next navigation, or when nobody has used it for some time.
 */

const RELOADED_KEY = 'yavo_reloaded_at'
const RELOAD_PAUSE = 20_000
const CHECK_INTERVAL_MS = 1000
/**
 * After this time without a touch, the page counts as unused, and is reloaded if there is a new
 * build. Wall panels and televisions may get a new build only in this way, because nobody navigates
 * there.
 */
const UNUSED_AFTER_MS = 60 * 60_000
const FAILURE_TEXT = 'This could not be loaded. Please try again.'
const UPDATE_WAITS_TEXT =
  'Yavo has been updated. Save or close what you have open to load the new version.'

/**
 * The address at which the browser opened the page, and may open it again. The query is left out,
 * because it can contain tokens.
 */
const openedPath = window.location.pathname

const timeZone = () => new Intl.DateTimeFormat().resolvedOptions().timeZone

let isOutdated = false

/** To be called when there is a new build. The next navigation then reloads the page. */
export function markOutdated(): void {
  isOutdated = true
}

export function reloadWhenOutdated(router: Router): void {
  /** The page that the user is opening, or could not open because a file was missing. */
  let destination: string | undefined
  let isNavigating = false
  let needsReload = false
  let idleTimer: number | undefined
  const reloadPage = () =>
    reloadAt(router.resolve(destination ?? router.currentRoute.value.fullPath).href)

  router.beforeEach((to) => {
    destination = to.fullPath
    isNavigating = true
  })
  router.beforeResolve(async (_to, from) => {
    if (!isOutdated || from.matched.length === 0 || hasOngoingActivity() || hasOpenEdit())
      return true
    if (!(await canReload())) return true
    reloadPage()
    return false
  })
  router.afterEach((to) => {
    if (to.fullPath !== destination) return
    destination = undefined
    isNavigating = false
  })
  router.onError((_error, to) => {
    if (to.fullPath === destination) isNavigating = false
  })

  // This event means that a file of the app could not be loaded. The screen or dialog that needs
  // the file can't open until the page is reloaded.
  window.addEventListener('vite:preloadError', async ({ payload }) => {
    // When the user leaves the page, Firefox cancels files that are still loading, and this event
    // is sent for them. In that case no file is missing.
    if (isPageUnloading()) return
    console.error('[Updates] A part of the client could not be loaded:', payload)
    if (!isNavigating) destination = undefined
    // During a navigation, the user is leaving the old page and the text that was typed there. So
    // only check for open dialogs and for changes that are being sent.
    const wouldLoseChanges = isNavigating ? hasOpenEdit : wouldLoseInput
    const canReloadNow = await canReload()
    if (canReloadNow && !wouldLoseChanges()) return reloadPage()
    needsReload = true
    markOutdated()
    if (canReloadNow) reloadWhenIdle()
    else void reloadWhileBlank()
    toastOnce(canReloadNow ? UPDATE_WAITS_TEXT : FAILURE_TEXT)
  })
  // If the page could not be reloaded earlier, try again after each reconnect. The next navigation
  // would also reload it, but on a wall panel there may be none for months.
  onHubConnect(() => needsReload && reloadWhenIdle())

  // After a journey to another time zone, the page would still show the times of the old one.
  const zone = timeZone()
  const checkTimeZone = () => {
    if (document.hidden || timeZone() === zone) return
    needsReload = true
    reloadWhenIdle()
  }
  document.addEventListener('visibilitychange', checkTimeZone)
  onHubConnect(checkTimeZone)

  // If nobody navigates, a new build would never be loaded. A service worker could report the
  // build, but most hubs use plain HTTP, where browsers have no service workers. So look for a new
  // build regularly while the page isn't used.
  let lastTouchAt = Date.now()
  const noteTouch = () => (lastTouchAt = Date.now())
  const isUnused = () =>
    Date.now() - lastTouchAt >= UNUSED_AFTER_MS &&
    !hasOngoingActivity() &&
    !(isPageCovered.value ? hasTypedInput() : wouldLoseInput())
  for (const event of ['pointerdown', 'pointermove', 'wheel', 'keydown', 'visibilitychange'])
    window.addEventListener(event, noteTouch, { capture: true, passive: true })
  window.setInterval(async () => {
    if (!isUnused() || !(await hasNewBuild())) return
    if (wouldMuteSound()) return markOutdated()
    if ((await canReload()) && isUnused()) reloadPage()
  }, UNUSED_AFTER_MS)

  /**
   * Keeps trying to reload if the first screen is missing, because the page is then blank, and a wall
   * panel has no reload button.
   */
  async function reloadWhileBlank() {
    if (router.currentRoute.value.matched.length > 0) return
    if (await canReload()) reloadPage()
    else window.setTimeout(reloadWhileBlank, RELOAD_PAUSE)
  }

  function reloadWhenIdle() {
    window.clearInterval(idleTimer)
    idleTimer = window.setInterval(async () => {
      if (hasOngoingActivity() || wouldLoseInput()) return
      window.clearInterval(idleTimer)
      if (!(await canReload())) return
      // If the hub was slow, the user may have started to type meanwhile.
      if (wouldLoseInput()) reloadWhenIdle()
      else reloadPage()
    }, CHECK_INTERVAL_MS)
  }

  // The browser may have started an old build from its cache, or the hub has just restarted after an
  // update. In both cases the next start has to load the new build.
  onHubConnect(async () => {
    await afterFirstScreen()
    await refreshCachedPage().catch(() => {})
  })

  trackEditing()
}

/** Shows an error. If several files fail at once, it is shown only once. */
function toastOnce(text: string) {
  const isShown = useToastStore().toasts.some(({ message }) => message === text)
  if (!isShown) useToast().error(text)
}

export function reloadAt(href: string) {
  writeStored(RELOADED_KEY, String(Date.now()), tabStorage)
  // In the phone and desktop apps, the new address differs from the old one only behind the "#".
  // Opening it wouldn't reload the page. So first set the address, then reload.
  window.history.pushState(null, '', href)
  window.location.reload()
}

/**
 * Returns whether the page may be reloaded now. Not twice in a row, because a file can be missing
 * for good. And not while the hub restarts, because a wall panel would then show the browser's
 * error page.
 */
async function canReload(): Promise<boolean> {
  const lastReload = Number(readStored(RELOADED_KEY, tabStorage) ?? 0)
  if (Date.now() - lastReload < RELOAD_PAUSE) return false
  try {
    const { ok } = await fetch('/', { method: 'HEAD', cache: 'no-store' })
    if (ok) await refreshCachedPage()
    return ok
  } catch {
    return false
  }
}

/**
 * Replaces the page in the browser's cache by the hub's current one. Some web servers don't say how
 * long it may be cached. The browser would then start an old build again and again, for days after
 * an update.
 */
async function refreshCachedPage(): Promise<void> {
  const response = await fetch(openedPath, { cache: 'reload' })
  // Browsers cache a response only once it has been read to its end.
  await response.text()
}

/**
 * True if the page could not play sound after a reload. Only Chromium lets a reloaded page play
 * sound before it is touched. In other browsers, nobody would hear the next alarm or the doorbell.
 */
const wouldMuteSound = () =>
  !('wasDiscarded' in document) && navigator.userActivation?.hasBeenActive !== false

/** Returns the address of the page's main script, which is different in each build. */
const scriptUrlOf = (page: Document) =>
  page.querySelector('script[type=module][src]')?.getAttribute('src')

async function hasNewBuild(): Promise<boolean> {
  try {
    const text = await (await fetch('/', { cache: 'no-store' })).text()
    const scriptUrl = scriptUrlOf(new DOMParser().parseFromString(text, 'text/html'))
    return Boolean(scriptUrl) && scriptUrl !== scriptUrlOf(document)
  } catch {
    return false
  }
}
