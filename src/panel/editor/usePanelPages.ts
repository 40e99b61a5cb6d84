import { computed, ref, watch } from 'vue'
import type { PanelPage } from '../types'
import { isSystemPage } from './pageKinds'
import { newId, type PanelDraft } from './usePanelDraft'

export const SETTINGS_TAB = 'settings'

/** The pages in the panel editor, and which of its tabs is open. */
export function usePanelPages({ query, save }: PanelDraft, panelId: string) {
  const chosenTab = ref<string>()
  const tab = computed({
    get() {
      const { pages } = query.record
      const isTabAvailable =
        chosenTab.value === SETTINGS_TAB || pages.some(({ id }) => id === chosenTab.value)
      return (isTabAvailable && chosenTab.value) || (pages[0]?.id ?? SETTINGS_TAB)
    },
    set: (id) => (chosenTab.value = id),
  })
  const page = computed(() => query.record.pages.find(({ id }) => id === tab.value))
  /** The open page, if it has a grid. */
  const gridPage = computed(() =>
    page.value && !isSystemPage(page.value) ? page.value : undefined,
  )

  // Until the user chooses a tab, the first page is open. Remember its id, so that it stays open
  // when another page becomes the first.
  watch(
    () => query.loaded && tab.value,
    (id) => id && (chosenTab.value = id),
    { immediate: true, flush: 'sync' },
  )

  const selectedId = ref<string | null>(null)
  watch(tab, () => (selectedId.value = null))

  function addPage() {
    const id = newId()
    const now = new Date().toISOString()
    query.record.pages.push({
      id,
      panelId,
      name: 'New Page',
      pageType: 'CUSTOM',
      icon: 'home',
      sortOrder: query.record.pages.length,
      config: {},
      gridConfig: { columns: 4, rows: 4, gap: 8 },
      enabled: true,
      widgets: [],
      createdAt: now,
      updatedAt: now,
    })
    tab.value = id
    void save()
  }

  function changePage(id: string, changes: Partial<PanelPage>) {
    const changedPage = query.record.pages.find((item) => item.id === id)
    if (changedPage) Object.assign(changedPage, changes)
  }

  function deletePage(id: string) {
    query.record.pages = query.record.pages.filter((item) => item.id !== id)
  }

  function orderPages(ids: string[]) {
    const { pages } = query.record
    query.record.pages = ids.flatMap((id) => pages.find((item) => item.id === id) ?? [])
  }

  return { tab, page, gridPage, selectedId, addPage, changePage, deletePage, orderPages }
}
