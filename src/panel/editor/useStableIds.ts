import { reactive } from 'vue'
import { matchesFields } from '@/core/mergeOwnChanges'
import { withKnownIds } from '@/core/mergeOwnItems'
import type { PanelPage, PanelWidget } from '../types'

/**
 * Fields that the hub sets by itself when it stores a page or widget. They are ignored when two
 * pages or widgets are compared.
 */
const HUB_FIELDS = new Set(['id', 'panelId', 'pageId', 'sortOrder', 'createdAt', 'updatedAt'])

const hasSameContent = (item: object, knownItem: object) =>
  matchesFields(
    item,
    Object.fromEntries(Object.entries(knownItem).filter(([name]) => !HUB_FIELDS.has(name))),
  )

const isSamePage = (
  { widgets: pageWidgets = [], ...page }: PanelPage,
  { widgets: knownWidgets = [], ...knownPage }: PanelPage,
) =>
  hasSameContent(page, knownPage) &&
  pageWidgets.length === knownWidgets.length &&
  knownWidgets.every((widget, index) => hasSameContent(pageWidgets[index]!, widget))

const pagesAndWidgets = (pages: readonly PanelPage[]) =>
  pages.flatMap((page) => [page, ...(page.widgets ?? [])])

/**
 * Keeps the ids of pages and widgets constant in the editor. The hub gives a new id to each page or
 * widget that was added here, and some hubs give new ids to all of them at each save. If the editor
 * used the hub's ids, Vue would create the components again while the user is working with them.
 */
export function useStableIds() {
  const hubIds = reactive(new Map<string, string>())
  const hubIdOf = (id: string) => hubIds.get(id) ?? id

  const replaceIds = (pages: readonly PanelPage[], nameOf: (id: string) => string): PanelPage[] =>
    pages.map((page) => {
      const pageId = nameOf(page.id)
      const widgets = page.widgets?.map((widget) => ({ ...widget, id: nameOf(widget.id), pageId }))
      return { ...page, id: pageId, widgets }
    })

  /**
   * Returns the hub's pages with the ids of the editor. To recognise pages and widgets whose ids
   * have changed, it compares them with `knownPages`: earlier versions of the list, the latest
   * first. Set `isSaveResponse` if `pages` is the response to a save. It then contains exactly the
   * pages that were sent, so they are recognised even if the hub has changed some of their fields.
   */
  function toEditorIds(
    pages: PanelPage[],
    knownPages: PanelPage[][],
    isSaveResponse = false,
  ): PanelPage[] {
    const ids = new Map(Array.from(hubIds, ([id, hubId]) => [hubId, id]))
    const renamedPages = replaceIds(pages, (id) => ids.get(id) ?? id)
    const restoredPages = restoreIds(renamedPages, knownPages, isSamePage).map((page) => {
      const versions = knownPages.flatMap((list) => list.filter(({ id }) => id === page.id))
      const widgets = versions.map((version) => version.widgets ?? [])
      return { ...page, widgets: restoreIds(page.widgets ?? [], widgets, hasSameContent) }
    })
    const hubItems = pagesAndWidgets(pages)
    pagesAndWidgets(restoredPages).forEach(({ id }, index) => hubIds.set(id, hubItems[index]!.id))
    return restoredPages

    function restoreIds<T extends PanelPage | PanelWidget>(
      items: T[],
      lists: T[][],
      isSame: (held: T, known: T) => boolean,
    ) {
      const recognizedItems = withKnownIds(items, lists, isSame)
      return isSaveResponse ? withKnownIds(recognizedItems, lists, () => true) : recognizedItems
    }
  }

  return {
    hubIdOf,
    toEditorIds,
    toHubIds: (pages: readonly PanelPage[]) => replaceIds(pages, hubIdOf),
    clear: () => hubIds.clear(),
  }
}
