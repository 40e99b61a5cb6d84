import type { Router } from 'vue-router'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import { onHubConnect } from './hubEvents'
import { readStored, writeStored } from './storage'

/*
 * Pages stay open for months while the hub is updated beneath them. Screens that were not loaded
 * yet are then gone with the old build, so the page is loaded anew when somebody moves on.
 */

const RELOADED_KEY = 'yavo_reloaded_at'
const RELOAD_PAUSE = 20_000
const FAILURE = 'This could not be loaded. Please try again.'

let outdated = false

/** Another build has taken over: the next navigation loads the page anew. */
export function markOutdated(): void {
  outdated = true
}

export function loadAnewWhenOutdated(router: Router): void {
  let destination = '/'
  let incomplete = false
  const loadAnew = () => openAnew(router.resolve(destination).href)

  router.beforeEach((to) => {
    destination = to.fullPath
  })
  router.beforeResolve(async (_to, from) => {
    if (!outdated || from.matched.length === 0 || isSounding()) return true
    if (!(await canLoadAnew())) return true
    loadAnew()
    return false
  })

  // A dialog that could not be fetched stays dead until the page is loaded anew, like a screen.
  window.addEventListener('vite:preloadError', async ({ payload }) => {
    console.error('[Updates] A part of the client could not be loaded:', payload)
    if (await canLoadAnew()) return loadAnew()
    incomplete = true
    markOutdated()
    // Several parts can fail at once.
    const isTold = useToastStore().toasts.some(({ message }) => message === FAILURE)
    if (!isTold) useToast().error(FAILURE)
  })
  // On a wall nobody may move on for months.
  onHubConnect(async () => {
    if (incomplete && !isSounding() && !isWriting() && (await canLoadAnew())) loadAnew()
  })
}

/** Leads to an address as if the program had just been started there. */
export function openAnew(href: string) {
  writeStored(RELOADED_KEY, String(Date.now()), () => sessionStorage)
  // Within a shell only the part after the "#" differs, which alone would load nothing.
  window.history.pushState(null, '', href)
  window.location.reload()
}

/**
 * Not twice in a row, since a build can lack a file for good. Nor while the hub restarts: that would
 * leave a wall with an error of the browser.
 */
async function canLoadAnew(): Promise<boolean> {
  const lastReload = Number(readStored(RELOADED_KEY, () => sessionStorage) ?? 0)
  if (Date.now() - lastReload < RELOAD_PAUSE) return false
  try {
    return (await fetch('/', { method: 'HEAD', cache: 'no-store' })).ok
  } catch {
    return false
  }
}

/** A call or a song: it would break off. */
const isSounding = () =>
  [...document.querySelectorAll<HTMLMediaElement>('audio, video')].some(
    (player) => !player.paused && !player.muted,
  )

/** Whatever is typed into one of these would be lost. */
const isWriting = () =>
  document.querySelector('form, textarea, [contenteditable], [role=dialog]') !== null
