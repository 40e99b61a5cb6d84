import { onScopeDispose, shallowRef } from 'vue'
import { inSteps } from '@/core/async'

const DRAWN_EVERY_MS = 250

/**
 * Takes in what may arrive by the hundred a second, for hours: the page hears of it four times a
 * second, and not at all while nobody looks. The oldest go first.
 */
export function useNewestRows<T>(kept: number, newestFirst: boolean) {
  const rows = shallowRef<readonly T[]>([])
  let held: T[] = []
  let frame = 0

  function show() {
    cancelAnimationFrame(frame)
    frame = 0
    const copy = held.slice()
    rows.value = newestFirst ? copy.reverse() : copy
  }
  const steps = inSteps<T>(DRAWN_EVERY_MS, () => {
    frame ||= requestAnimationFrame(show)
  })
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    rows,
    add(row: T) {
      held.push(row)
      if (held.length > kept) held.shift()
      steps.add(row)
    },
    clear() {
      held = []
      show()
    },
  }
}
