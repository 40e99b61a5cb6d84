import type { Router } from 'vue-router'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import { isPageCovered } from '@/ui/useInSight'
import { onHubConnect } from './hubEvents'
import { followEditing, isGoingOn, isTyped, isWriting, outlivesPage } from './pageInUse'
import { isPageLeaving } from './pageLeaving'
import { ofThisTab, readStored, writeStored } from './storage'

/*
 * Pages stay open for months while the hub is updated beneath them. Screens that were not loaded
 * yet are then gone with the old build, so the page is loaded anew when somebody moves on, or has left.
 */

const RELOADED_KEY = 'yavo_reloaded_at'
const RELOAD_PAUSE = 20_000
const LOOK_EVERY = 1000
/** Whoever has touched nothing for so long has gone, or never comes: on a wall or a television. */
const LEFT_ALONE_MS = 60 * 60_000
const FAILURE = 'This could not be loaded. Please try again.'
const HELD = 'Yavo has been updated. Save or close what you have open to load the new version.'

const timeZone = () => new Intl.DateTimeFormat().resolvedOptions().timeZone

let outdated = false

/** Another build has taken over: the next navigation loads the page anew. */
export function markOutdated(): void {
  outdated = true
}

export function loadAnewWhenOutdated(router: Router): void {
  /** Where somebody is going, or couldn't go since a part was missing. */
  let destination: string | undefined
  let isMoving = false
  let incomplete = false
  let waiting: number | undefined
  const loadAnew = () =>
    openAnew(router.resolve(destination ?? router.currentRoute.value.fullPath).href)

  router.beforeEach((to) => {
    destination = to.fullPath
    isMoving = true
  })
  router.beforeResolve(async (_to, from) => {
    if (!outdated || from.matched.length === 0 || isGoingOn() || outlivesPage()) return true
    if (!(await canLoadAnew())) return true
    loadAnew()
    return false
  })
  router.afterEach((to) => {
    if (to.fullPath !== destination) return
    destination = undefined
    isMoving = false
  })
  router.onError((_error, to) => {
    if (to.fullPath === destination) isMoving = false
  })

  // A dialog that could not be fetched stays dead until the page is loaded anew, like a screen.
  window.addEventListener('vite:preloadError', async ({ payload }) => {
    // Firefox aborts what is still loading when the user leaves the page.
    if (isPageLeaving()) return
    console.error('[Updates] A part of the client could not be loaded:', payload)
    if (!isMoving) destination = undefined
    // Whoever moves on has done with what is on the page.
    const wouldDrop = isMoving ? outlivesPage : isWriting
    const canLoad = await canLoadAnew()
    if (canLoad && !wouldDrop()) return loadAnew()
    incomplete = true
    markOutdated()
    if (canLoad) loadLater()
    tell(canLoad ? HELD : FAILURE)
  })
  // On a wall nobody may move on for months.
  onHubConnect(() => incomplete && loadLater())

  // Whoever has travelled would go on reading the hours of the place that he has left.
  const zone = timeZone()
  const lookWhere = () => {
    if (document.hidden || timeZone() === zone) return
    incomplete = true
    loadLater()
  }
  document.addEventListener('visibilitychange', lookWhere)
  onHubConnect(lookWhere)

  // Where nobody moves on, a new build would never be loaded. Over plain HTTP, as most hubs serve the
  // page, nothing even tells of one.
  let touchedAt = Date.now()
  const noteTouch = () => (touchedAt = Date.now())
  const isLeftAlone = () =>
    Date.now() - touchedAt >= LEFT_ALONE_MS &&
    !isGoingOn() &&
    !(isPageCovered.value ? isTyped() : isWriting())
  for (const event of ['pointerdown', 'pointermove', 'wheel', 'keydown', 'visibilitychange'])
    window.addEventListener(event, noteTouch, { capture: true, passive: true })
  window.setInterval(async () => {
    if (!isLeftAlone() || !(await isReplaced())) return
    if (wouldFallSilent()) return markOutdated()
    if ((await canLoadAnew()) && isLeftAlone()) loadAnew()
  }, LEFT_ALONE_MS)

  function loadLater() {
    window.clearInterval(waiting)
    waiting = window.setInterval(async () => {
      if (isGoingOn() || isWriting()) return
      window.clearInterval(waiting)
      if (!(await canLoadAnew())) return
      // A slow hub leaves time to begin something.
      if (isWriting()) loadLater()
      else loadAnew()
    }, LOOK_EVERY)
  }

  followEditing()
}

/** Several parts can fail at once. */
function tell(text: string) {
  const isTold = useToastStore().toasts.some(({ message }) => message === text)
  if (!isTold) useToast().error(text)
}

/** Leads to an address as if the program had just been started there. */
export function openAnew(href: string) {
  writeStored(RELOADED_KEY, String(Date.now()), ofThisTab)
  // Within a shell only the part after the "#" differs, which alone would load nothing.
  window.history.pushState(null, '', href)
  window.location.reload()
}

/**
 * Not twice in a row, since a build can lack a file for good. Nor while the hub restarts: that would
 * leave a wall with an error of the browser.
 */
async function canLoadAnew(): Promise<boolean> {
  const lastReload = Number(readStored(RELOADED_KEY, ofThisTab) ?? 0)
  if (Date.now() - lastReload < RELOAD_PAUSE) return false
  try {
    return (await fetch('/', { method: 'HEAD', cache: 'no-store' })).ok
  } catch {
    return false
  }
}

/**
 * Only Chromium lets a page that is loaded anew sound as before. Elsewhere nobody would hear the next
 * alarm or the doorbell until somebody touches the page.
 */
const wouldFallSilent = () =>
  !('wasDiscarded' in document) && navigator.userActivation?.hasBeenActive !== false

/** Each build gives its program another name. */
const programOf = (page: Document) =>
  page.querySelector('script[type=module][src]')?.getAttribute('src')

async function isReplaced(): Promise<boolean> {
  try {
    const text = await (await fetch('/', { cache: 'no-store' })).text()
    const program = programOf(new DOMParser().parseFromString(text, 'text/html'))
    return Boolean(program) && program !== programOf(document)
  } catch {
    return false
  }
}
