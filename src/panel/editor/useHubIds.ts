import { reactive } from 'vue'
import { saysAllOf } from '@/core/ownChanges'
import { withKnownIds } from '@/core/ownItems'
import type { PanelPage, PanelWidget } from '../types'

/**
 * Fields that the hub sets by itself when it stores a page or widget. They don't count in a
 * comparison.
 */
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
 * Keeps the ids of pages and widgets constant in the editor. The hub gives a new id to what was
 * added here, and some hubs give new ids to everything at each save. If the editor used those, Vue
 * would create the components again while the user is working with them.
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
   * Returns the hub's pages with the ids of the editor. To recognise pages and widgets whose ids
   * have changed, it compares them with `seen`: the lists that were loaded or sent before, the
   * latest first.
   * If `isAnswer` is true, `pages` is the response to a save. It then has the same pages as were
   * sent, even if the hub has changed some of their fields.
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
