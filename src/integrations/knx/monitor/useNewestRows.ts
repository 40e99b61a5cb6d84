import { onScopeDispose, shallowRef } from 'vue'

/**
 * Takes in what may arrive by the hundred a second, for hours: the page hears of it once a frame,
 * and not at all while nobody looks. The oldest go first.
 */
export function useNewestRows<T>(kept: number, newestFirst: boolean) {
  const rows = shallowRef<readonly T[]>([])
  let held: T[] = []
  let frame = 0

  function show() {
    frame = 0
    const copy = held.slice()
    rows.value = newestFirst ? copy.reverse() : copy
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    rows,
    add(row: T) {
      held.push(row)
      if (held.length > kept) held.shift()
      frame ||= requestAnimationFrame(show)
    },
    clear() {
      held = []
      cancelAnimationFrame(frame)
      show()
    },
  }
}
