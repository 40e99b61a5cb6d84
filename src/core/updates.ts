import type { Router } from 'vue-router'
import { useToast } from '@/shell/useToast'
import { readStored, writeStored } from './storage'

/*
 * Pages stay open for months while the hub is updated beneath them. Screens that were not loaded
 * yet are then gone with the old build, so the page is loaded anew when somebody moves on.
 */

const RELOADED_KEY = 'yavo_reloaded_at'
const RELOAD_PAUSE = 20_000

let outdated = false

/** Another build has taken over: the next navigation loads the page anew. */
export function markOutdated(): void {
  outdated = true
}

export function loadAnewWhenOutdated(router: Router): void {
  router.beforeResolve((to, from) => {
    if (!outdated || from.matched.length === 0 || isSounding()) return true
    openAnew(router.resolve(to.fullPath).href)
    return false
  })

  let missing: unknown
  window.addEventListener('vite:preloadError', (event) => {
    missing = event.payload
  })
  router.onError(async (error, to) => {
    if (error !== missing) return
    console.error('[Updates] A screen could not be loaded:', error)
    const lastReload = Number(readStored(RELOADED_KEY, () => sessionStorage) ?? 0)
    if (Date.now() - lastReload > RELOAD_PAUSE && (await serverAnswers())) {
      openAnew(router.resolve(to.fullPath).href)
    } else {
      useToast().error('This page could not be loaded. Please try again.')
    }
  })
}

function openAnew(href: string) {
  writeStored(RELOADED_KEY, String(Date.now()), () => sessionStorage)
  // Within a shell only the part after the "#" differs, which alone would load nothing.
  window.history.pushState(null, '', href)
  window.location.reload()
}

/** A page that is loaded anew while the hub restarts would leave a wall with an error of the browser. */
async function serverAnswers(): Promise<boolean> {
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
