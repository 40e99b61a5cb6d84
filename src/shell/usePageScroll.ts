import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'

const REMEMBERED = 50
const RESTORE_MS = 1000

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
