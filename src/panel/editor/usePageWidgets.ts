/*
 * Changes the widgets of the page that is open in the panel editor. Adding, removing, changing and
 * moving go through the writable `widgets`, which puts a new list into the page and does nothing
 * if no page is open. `autoBuild` instead asks the hub for a list and puts that into the draft.
 */
import { computed, type Ref } from 'vue'
import { useActions } from '@/ui/useActions'
import { gridOf } from '../pages/panelGrid'
import type { PanelPage, PanelWidget } from '../types'
import { usePanelsStore } from '../usePanelsStore'
import { findFreeCell, resolveWidgetOverlaps, type Cell } from './gridPlaces'
import { newId, type PanelDraft } from './usePanelDraft'
import type { WidgetAddRequest } from './widgetPalette'

/** The selected widget, and functions to change the widgets of the open page. */
export function usePageWidgets(
  { query, hubIdOf, saving }: PanelDraft,
  panelId: string,
  page: Readonly<Ref<PanelPage | undefined>>,
  selectedId: Ref<string | null>,
) {
  const widgets = computed({
    get: () => page.value?.widgets ?? [],
    set: (list) => page.value && (page.value.widgets = list),
  })
  const selectedWidget = computed(() => widgets.value.find(({ id }) => id === selectedId.value))

  function add(request: WidgetAddRequest) {
    if (!page.value) return
    const now = new Date().toISOString()
    // The free cell is spread after the request, so it wins over any `col` or `row` in there. On a
    // full page it lies in the row below the grid.
    const widget: PanelWidget = {
      id: newId(),
      pageId: page.value.id,
      ...request,
      ...findFreeCell(widgets.value, request, gridOf(page.value)),
      sortOrder: widgets.value.length,
      createdAt: now,
      updatedAt: now,
    }
    widgets.value = [...widgets.value, widget]
  }

  function remove(id: string) {
    widgets.value = widgets.value.filter((widget) => widget.id !== id)
  }

  function change(id: string, changes: Partial<PanelWidget>) {
    widgets.value = widgets.value.map((widget) =>
      widget.id === id ? { ...widget, ...changes } : widget,
    )
  }

  /**
   * Moves a widget to a cell. If it overlaps other widgets there, `resolveWidgetOverlaps` moves
   * them apart.
   */
  function move(id: string, { col, row }: Cell) {
    const widget = widgets.value.find((item) => item.id === id)
    if (!page.value || !widget || (widget.col === col && widget.row === row)) return
    change(id, { col, row })
    // The moved widget has no precedence: dropped onto one that begins in a higher row, it is
    // itself pushed on.
    widgets.value = resolveWidgetOverlaps(widgets.value, gridOf(page.value))
  }

  const building = useActions(saving.status)
  /** Replaces the widgets of the page by a selection that the hub makes. */
  async function autoBuild() {
    if (!page.value) return
    const { id } = page.value
    await building.run(async () => {
      const newWidgets = await usePanelsStore().autoBuildPage(panelId, hubIdOf(id))
      // The page is looked up again by its id, since it may have been removed or replaced while
      // the hub was working. If it is gone, the new widgets are dropped.
      const targetPage = query.record.pages.find((item) => item.id === id)
      if (targetPage) targetPage.widgets = newWidgets
    })
  }

  return { selectedWidget, add, remove, change, move, building, autoBuild }
}
