import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'

const REMEMBERED = 50
/**
 * How long to try to restore a scroll position. After that, the user may be reading, and the page
 * mustn't move.
 */
const RESTORE_MS = 30_000

/**
 * Scrolls a new page to its top, and restores the scroll position when the user goes back. Browsers
 * do this only for the window, but here the page scrolls inside the frame.
 */
export function usePageScroll(page: Ref<HTMLElement | null>) {
  const router = useRouter()
  const dashboardMenuVisible = ref(true)
  const places = new Map<string, number>()
  let previous = 0
  let moves = 0
  let wentThroughHistory = false

  useEventListener(
    page,
    'scroll',
    () => {
      const top = page.value?.scrollTop ?? 0
      if (top > previous && top > 100) dashboardMenuVisible.value = false
      else if (top < previous) dashboardMenuVisible.value = true
      previous = top
    },
    { passive: true },
  )

  /** Stops restoring the scroll position, because the user has scrolled or pressed something. */
  const stay = () => void moves++
  useEventListener(['pointerdown', 'keydown'], stay, { capture: true, passive: true })
  useEventListener(
    'wheel',
    // Ignore horizontal scrolling: it is the end of the swipe by which the user went back.
    ({ deltaX, deltaY }) => Math.abs(deltaY) > Math.abs(deltaX) && stay(),
    { capture: true, passive: true },
  )

  onScopeDispose(
    router.options.history.listen(() => {
      wentThroughHistory = true
    }),
  )
  onScopeDispose(router.beforeEach((_to, from) => remember(from.fullPath)))

  /** Pages with a sidebar of their own scroll in an inner element. */
  const scroller = () => page.value?.querySelector('[data-page-scroll]') ?? page.value

  function remember(path: string) {
    places.delete(path)
    places.set(path, scroller()?.scrollTop ?? 0)
    const oldest = places.keys().next().value
    if (places.size > REMEMBERED && oldest !== undefined) places.delete(oldest)
  }

  const stopFollowing = router.afterEach((to, from, failure) => {
    const back = wentThroughHistory
    wentThroughHistory = false
    if (failure || to.path === from.path) return
    dashboardMenuVisible.value = true
    void nextTick(() => scrollTo(back ? (places.get(to.fullPath) ?? 0) : 0))
  })
  onScopeDispose(stopFollowing)

  function scrollTo(top: number) {
    const mine = ++moves
    const deadline = Date.now() + RESTORE_MS
    // While the page is still loading its content, it may be too short for the position, so try
    // again in each frame.
    const move = () => {
      const place = scroller()
      if (!place || mine !== moves) return
      place.scrollTop = top
      previous = place.scrollTop
      if (previous < top - 1 && Date.now() < deadline) requestAnimationFrame(move)
    }
    move()
  }

  return { dashboardMenuVisible }
}
