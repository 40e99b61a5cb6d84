import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'

const MAX_REMEMBERED = 50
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
  const scrollPositions = new Map<string, number>()
  let previousTop = 0
  let restoreCount = 0
  let wentThroughHistory = false

  useEventListener(
    page,
    'scroll',
    () => {
      const top = page.value?.scrollTop ?? 0
      if (top > previousTop && top > 100) dashboardMenuVisible.value = false
      else if (top < previousTop) dashboardMenuVisible.value = true
      previousTop = top
    },
    { passive: true },
  )

  /** Stops restoring the scroll position, because the user has scrolled or pressed something. */
  const stopRestoring = () => void restoreCount++
  useEventListener(['pointerdown', 'keydown'], stopRestoring, { capture: true, passive: true })
  useEventListener(
    'wheel',
    // Ignore horizontal scrolling: it is the end of the swipe by which the user went back.
    ({ deltaX, deltaY }) => Math.abs(deltaY) > Math.abs(deltaX) && stopRestoring(),
    { capture: true, passive: true },
  )

  onScopeDispose(
    router.options.history.listen(() => {
      wentThroughHistory = true
    }),
  )
  onScopeDispose(router.beforeEach((_to, from) => rememberPosition(from.fullPath)))

  /**
   * Returns the element that scrolls. In pages with a sidebar of their own, this is an inner
   * element.
   */
  const scroller = () => page.value?.querySelector('[data-page-scroll]') ?? page.value

  function rememberPosition(path: string) {
    scrollPositions.delete(path)
    scrollPositions.set(path, scroller()?.scrollTop ?? 0)
    const oldest = scrollPositions.keys().next().value
    if (scrollPositions.size > MAX_REMEMBERED && oldest !== undefined)
      scrollPositions.delete(oldest)
  }

  const removeHook = router.afterEach((to, from, failure) => {
    const isHistoryNavigation = wentThroughHistory
    wentThroughHistory = false
    if (failure || to.path === from.path) return
    dashboardMenuVisible.value = true
    void nextTick(() => scrollTo(isHistoryNavigation ? (scrollPositions.get(to.fullPath) ?? 0) : 0))
  })
  onScopeDispose(removeHook)

  function scrollTo(top: number) {
    const restoreId = ++restoreCount
    const deadline = Date.now() + RESTORE_MS
    // While the page is still loading its content, it may be too short for the position, so try
    // again in each frame.
    const restore = () => {
      const scrollElement = scroller()
      if (!scrollElement || restoreId !== restoreCount) return
      scrollElement.scrollTop = top
      previousTop = scrollElement.scrollTop
      if (previousTop < top - 1 && Date.now() < deadline) requestAnimationFrame(restore)
    }
    restore()
  }

  return { dashboardMenuVisible }
}
