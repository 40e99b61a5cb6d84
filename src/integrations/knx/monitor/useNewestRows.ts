import { onScopeDispose, shallowRef } from 'vue'

const DRAWN_EVERY_MS = 250

/**
 * Takes in what may arrive by the hundred a second, for hours: the page hears of it four times a
 * second, and not at all while nobody looks. The oldest go first.
 */
export function useNewestRows<T>(kept: number, newestFirst: boolean) {
  const rows = shallowRef<readonly T[]>([])
  let held: T[] = []
  let drawnAt = -DRAWN_EVERY_MS
  let timer = 0
  let frame = 0

  function show() {
    timer = 0
    drawnAt = performance.now()
    const copy = held.slice()
    rows.value = newestFirst ? copy.reverse() : copy
  }
  function showSoon() {
    const wait = drawnAt + DRAWN_EVERY_MS - performance.now()
    timer = window.setTimeout(() => (frame = requestAnimationFrame(show)), wait)
  }
  function stop() {
    clearTimeout(timer)
    cancelAnimationFrame(frame)
  }
  onScopeDispose(stop)

  return {
    rows,
    add(row: T) {
      held.push(row)
      if (held.length > kept) held.shift()
      if (!timer) showSoon()
    },
    clear() {
      held = []
      stop()
      show()
    },
  }
}
