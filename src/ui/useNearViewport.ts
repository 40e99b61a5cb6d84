import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

const AHEAD = 200

interface Watcher {
  observer: IntersectionObserver
  tell: WeakMap<Element, (near: boolean) => void>
}

/** All elements of a scroll container share one observer. */
const watchers = new WeakMap<Element | Document, Watcher>()

/**
 * True while an element is on the screen or close to it. Long lists render only such elements, and
 * leave the others as empty space of the same size.
 */
export function useNearViewport(element: Ref<HTMLElement | null>): Ref<boolean> {
  const near = ref(typeof IntersectionObserver === 'undefined')
  let watcher: Watcher | undefined
  let watched: Element | undefined

  onMounted(() => {
    if (near.value || !element.value) return
    watched = element.value
    // The observer only reports after the first frame. Elements that are visible from the start
    // have to be in that frame, so measure them now.
    const { top, bottom } = watched.getBoundingClientRect()
    near.value = top < window.innerHeight + AHEAD && bottom > -AHEAD
    // `rootMargin` only extends the observer's root. So the root has to be the scroll container,
    // which would otherwise cut the margin off.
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
