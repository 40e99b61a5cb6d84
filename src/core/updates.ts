import type { Router } from 'vue-router'
import { isPageEditing } from '@/shell/pageEditMode'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import { isPageCovered } from '@/ui/useInSight'
import { onHubConnect } from './hubEvents'
import { ofThisTab, readStored, writeStored } from './storage'
import { isSending, onOutcome } from './transport'

/*
 * Pages stay open for months while the hub is updated beneath them. Screens that were not loaded
 * yet are then gone with the old build, so the page is loaded anew when somebody moves on.
 */

const RELOADED_KEY = 'yavo_reloaded_at'
const RELOAD_PAUSE = 20_000
const LOOK_EVERY = 1000
/** Whoever has touched nothing for so long has gone, or never comes: on a wall or a television. */
const LEFT_ALONE_MS = 60 * 60_000
const FAILURE = 'This could not be loaded. Please try again.'
const HELD = 'Yavo has been updated. Save or close this first, then the new version loads.'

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

  for (const event of ['input', 'pointerdown', 'click'])
    window.addEventListener(event, noteEditing, { capture: true, passive: true })
  window.addEventListener('submit', noteSent, { capture: true })
  onOutcome(noteOutcome)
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

/** A call or a song would break off, and nobody would open a camera's window or an alert again. */
const isGoingOn = () =>
  document.querySelector('[data-stays]') !== null ||
  [...document.querySelectorAll<HTMLMediaElement>('audio, video')].some(
    (player) => !player.paused && !player.muted,
  )

/** Their change shows in the form or dialog around them, and nowhere else before it is saved. */
const CONTROLS =
  'canvas, [role=switch], [role=checkbox], [role=radio], [role=combobox], [role=slider]'

/** Where somebody has changed something is marked `data-editing`, as is what a page lets him arrange. */
function noteEditing({ type, target }: Event) {
  const element = target as Element
  const control = type === 'input' ? element : element.closest?.(CONTROLS)
  if (!control || control.matches('[type=search]')) return
  // By itself only a text waits for something: a slider on a page acts at once.
  const isText = type === 'input' && control.matches(':read-write')
  const place = control.closest('form, [role=dialog]') ?? (isText ? control : null)
  place?.setAttribute('data-editing', '')
}

/** A form that stays on its page holds nothing new once the hub has taken it. */
function noteSent({ target }: Event) {
  const form = target as Element
  if (form.matches('[data-editing]')) form.setAttribute('data-editing', 'sent')
}
function noteOutcome(isTaken: boolean) {
  for (const form of document.querySelectorAll('[data-editing=sent]')) {
    if (isTaken) form.removeAttribute('data-editing')
    else form.setAttribute('data-editing', '')
  }
}

/** What would be lost if the page were loaded anew. */
const isWriting = () =>
  isSending() ||
  isPageEditing() ||
  document.querySelector(
    '[role=dialog], [role=alertdialog], [data-editing]:not(:placeholder-shown)',
  ) !== null

/** The part of it that a sleeping panel keeps: people leave its dialogs open and walk away. */
const isTyped = () =>
  isSending() ||
  document.querySelector('[data-editing]:not([role=dialog], :placeholder-shown)') !== null

/** The part of it that stays when somebody moves on to another page. */
const outlivesPage = () =>
  isSending() || document.querySelector('[role=dialog][data-editing], [role=alertdialog]') !== null
