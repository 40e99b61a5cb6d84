import { onScopeDispose, shallowRef } from 'vue'
import { inSteps } from '@/core/async'

const DRAWN_EVERY_MS = 250

/**
 * Keeps the newest rows of a stream that can bring hundreds a second for hours. The page is updated
 * only four times a second, and not at all while it is hidden. The oldest rows are dropped.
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
