import { reactive } from 'vue'
import { saysAllOf } from '@/core/ownChanges'
import { withKnownIds } from '@/core/ownItems'
import type { PanelPage, PanelWidget } from '../types'

/** What a hub writes by itself when it stores a page or a widget. */
const ITS_OWN = new Set(['id', 'panelId', 'pageId', 'sortOrder', 'createdAt', 'updatedAt'])

const saysAlike = (held: object, known: object) =>
  saysAllOf(held, Object.fromEntries(Object.entries(known).filter(([name]) => !ITS_OWN.has(name))))

const isSamePage = (
  { widgets: held = [], ...page }: PanelPage,
  { widgets = [], ...known }: PanelPage,
) =>
  saysAlike(page, known) &&
  held.length === widgets.length &&
  widgets.every((widget, index) => saysAlike(held[index]!, widget))

const withWidgets = (pages: readonly PanelPage[]) =>
  pages.flatMap((page) => [page, ...(page.widgets ?? [])])

/**
 * Pages and widgets go on under the ids by which the editor first knew them, so that nothing on the
 * screen starts anew under somebody's hands. The hub knows them by others: it names what was made here,
 * and some hubs name everything anew at each save.
 */
export function useHubIds() {
  const hubIds = reactive(new Map<string, string>())
  const hubIdOf = (id: string) => hubIds.get(id) ?? id

  const renamed = (pages: readonly PanelPage[], nameOf: (id: string) => string): PanelPage[] =>
    pages.map((page) => {
      const pageId = nameOf(page.id)
      const widgets = page.widgets?.map((widget) => ({ ...widget, id: nameOf(widget.id), pageId }))
      return { ...page, id: pageId, widgets }
    })

  /**
   * What the hub holds, by the ids used here. `seen` are the lists that were read or sent, the latest
   * first. The answer to a save holds what was sent, even where the hub writes it otherwise.
   */
  function fromHub(pages: PanelPage[], seen: PanelPage[][], isAnswer = false): PanelPage[] {
    const ids = new Map(Array.from(hubIds, ([id, hubId]) => [hubId, id]))
    const named = renamed(pages, (id) => ids.get(id) ?? id)
    const found = known(named, seen, isSamePage).map((page) => {
      const versions = seen.flatMap((list) => list.filter(({ id }) => id === page.id))
      const widgets = versions.map((version) => version.widgets ?? [])
      return { ...page, widgets: known(page.widgets ?? [], widgets, saysAlike) }
    })
    const stored = withWidgets(pages)
    withWidgets(found).forEach(({ id }, index) => hubIds.set(id, stored[index]!.id))
    return found

    function known<T extends PanelPage | PanelWidget>(
      items: T[],
      lists: T[][],
      isSame: (held: T, known: T) => boolean,
    ) {
      const alike = withKnownIds(items, lists, isSame)
      return isAnswer ? withKnownIds(alike, lists, () => true) : alike
    }
  }

  return {
    hubIdOf,
    fromHub,
    forHub: (pages: readonly PanelPage[]) => renamed(pages, hubIdOf),
    forget: () => hubIds.clear(),
  }
}
