import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

const MARGIN_PX = 200

interface Watcher {
  observer: IntersectionObserver
  listeners: WeakMap<Element, (near: boolean) => void>
}

/** All elements of a scroll container share one observer. */
const watchers = new WeakMap<Element | Document, Watcher>()

/**
 * True while an element is on the screen or close to it. Long lists render only such elements, and
 * leave the others as empty space of the same size.
 */
export function useNearViewport(element: Ref<HTMLElement | null>): Ref<boolean> {
  const isNearViewport = ref(typeof IntersectionObserver === 'undefined')
  let watcher: Watcher | undefined
  let watchedElement: Element | undefined

  onMounted(() => {
    if (isNearViewport.value || !element.value) return
    watchedElement = element.value
    // The observer only reports after the first frame. Elements that are visible from the start
    // have to be in that frame, so measure them now.
    const { top, bottom } = watchedElement.getBoundingClientRect()
    isNearViewport.value = top < window.innerHeight + MARGIN_PX && bottom > -MARGIN_PX
    // `rootMargin` only extends the observer's root, and a scroll container inside the root would
    // cut the margin off. So the scroll container itself has to be the root.
    const scrollContainers = '[data-scroll-area], [data-page-scroll], main'
    watcher = watcherOf(watchedElement.closest(scrollContainers) ?? document)
    watcher.listeners.set(watchedElement, (isNear) => (isNearViewport.value = isNear))
    watcher.observer.observe(watchedElement)
  })
  onBeforeUnmount(() => {
    if (watchedElement) watcher?.observer.unobserve(watchedElement)
  })
  return isNearViewport
}

function watcherOf(root: Element | Document): Watcher {
  let watcher = watchers.get(root)
  if (!watcher) {
    const listeners: Watcher['listeners'] = new WeakMap()
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
      },
      { root, rootMargin: `${MARGIN_PX}px 0px` },
    )
    watcher = { observer, listeners }
    watchers.set(root, watcher)
  }
  return watcher
}
