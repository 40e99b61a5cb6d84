import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'

const REMEMBERED = 50
/** What a hub hasn't sent by then doesn't move a page that somebody may be reading. */
const RESTORE_MS = 30_000

/**
 * The page scrolls inside the frame, where the browser's own memory doesn't reach: a new page
 * starts at its top, and going back finds the place that was left.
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

  /** Whoever scrolls or presses something meanwhile is where he wants to be. */
  const stay = () => void moves++
  useEventListener(['pointerdown', 'keydown'], stay, { capture: true, passive: true })
  useEventListener(
    'wheel',
    // The last of a swipe that led back goes sideways.
    ({ deltaX, deltaY }) => Math.abs(deltaY) > Math.abs(deltaX) && stay(),
    { capture: true, passive: true },
  )

  onScopeDispose(
    router.options.history.listen(() => {
      wentThroughHistory = true
    }),
  )
  onScopeDispose(router.beforeEach((_to, from) => remember(from.fullPath)))

  /** Beside a sidebar of its own, a page scrolls further in. */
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
    // A page may still be filling itself; until it is long enough the place doesn't exist.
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
