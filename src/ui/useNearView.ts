import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

const AHEAD = 200

interface Watcher {
  observer: IntersectionObserver
  tell: WeakMap<Element, (near: boolean) => void>
}

/** One observer a scroll container serves all that stand in it. */
const watchers = new WeakMap<Element | Document, Watcher>()

/**
 * Whether an element is on the screen or about to be. A long list draws the rest as empty places of
 * the same size, so that its length costs nothing.
 */
export function useNearView(element: Ref<HTMLElement | null>): Ref<boolean> {
  const near = ref(typeof IntersectionObserver === 'undefined')
  let watcher: Watcher | undefined
  let watched: Element | undefined

  onMounted(() => {
    if (near.value || !element.value) return
    watched = element.value
    // The observer answers after the next picture: what is seen at once is to be in that already.
    const { top, bottom } = watched.getBoundingClientRect()
    near.value = top < window.innerHeight + AHEAD && bottom > -AHEAD
    // What scrolls further in would cut off the margin of a root around it.
    watcher = watcherOf(watched.closest('[data-page-scroll], main') ?? document)
    watcher.tell.set(watched, (isNear) => (near.value = isNear))
    watcher.observer.observe(watched)
  })
  onBeforeUnmount(() => {
    if (watched) watcher?.observer.unobserve(watched)
  })
  return near
}

function watcherOf(root: Element | Document): Watcher {
  let watcher = watchers.get(root)
  if (!watcher) {
    const tell: Watcher['tell'] = new WeakMap()
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) tell.get(target)?.(isIntersecting)
      },
      { root, rootMargin: `${AHEAD}px 0px` },
    )
    watcher = { observer, tell }
    watchers.set(root, watcher)
  }
  return watcher
}
