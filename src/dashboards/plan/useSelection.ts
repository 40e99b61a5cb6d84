import { computed, shallowRef } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'

/** The selected widgets of a plan, which are edited together. */
export function useSelection(widgets: () => readonly DashboardWidgetRecord[]) {
  const ids = shallowRef<ReadonlySet<string>>(new Set())
  /** Id of the widget from which a click with Shift extends the selection. */
  let anchor: string | undefined

  const order = () => widgets().map(({ id }) => id)

  function selectOnly(id: string) {
    ids.value = new Set([id])
    anchor = id
  }

  function toggle(id: string) {
    const next = new Set(ids.value)
    if (!next.delete(id)) next.add(id)
    ids.value = next
  }

  function extendTo(id: string) {
    const allIds = order()
    const from = anchor === undefined ? -1 : allIds.indexOf(anchor)
    if (from < 0) return selectOnly(id)
    const to = allIds.indexOf(id)
    ids.value = new Set(allIds.slice(Math.min(from, to), Math.max(from, to) + 1))
  }

  function selectAll() {
    ids.value = new Set(order())
    anchor = order().at(-1)
  }

  function clear() {
    ids.value = new Set()
    anchor = undefined
  }

  return {
    ids,
    /** The selected widgets in the order of the plan, without those that were deleted meanwhile. */
    widgets: computed(() => widgets().filter(({ id }) => ids.value.has(id))),
    has: (id: string) => ids.value.has(id),
    selectOnly,
    toggle,
    extendTo,
    selectAll,
    clear,
    replace: (next: Iterable<string>) => void (ids.value = new Set(next)),
  }
}

export type Selection = ReturnType<typeof useSelection>
