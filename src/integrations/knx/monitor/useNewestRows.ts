import { onScopeDispose, shallowRef } from 'vue'
import { createBatcher } from '@/core/async'

const UPDATE_INTERVAL_MS = 250

/**
 * Keeps the newest rows of a stream that can bring hundreds a second for hours. The page is updated
 * only four times a second, and not at all while it is hidden. The oldest rows are dropped.
 */
export function useNewestRows<T>(maxRows: number, newestFirst: boolean) {
  const rows = shallowRef<readonly T[]>([])
  let newestRows: T[] = []
  let frame = 0

  function show() {
    cancelAnimationFrame(frame)
    frame = 0
    const copy = newestRows.slice()
    rows.value = newestFirst ? copy.reverse() : copy
  }
  const batcher = createBatcher<T>(UPDATE_INTERVAL_MS, () => {
    frame ||= requestAnimationFrame(show)
  })
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    rows,
    add(row: T) {
      newestRows.push(row)
      if (newestRows.length > maxRows) newestRows.shift()
      batcher.add(row)
    },
    clear() {
      newestRows = []
      show()
    },
  }
}
