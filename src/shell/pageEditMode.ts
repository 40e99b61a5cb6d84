import { getCurrentScope, onScopeDispose, shallowRef } from 'vue'

export interface PageEditMode {
  'page-edit-mode-toggle': () => void
  'page-edit-mode-state': () => boolean
}

const openPageEditMode = shallowRef<PageEditMode | null>(null)

/**
 * Call this in a page that has an edit mode. The top bar then shows a button for it, as long as the
 * page is open.
 */
export function publishPageEditMode(mode: PageEditMode): void {
  openPageEditMode.value = mode
  if (!getCurrentScope()) return
  onScopeDispose(() => {
    // Keep the edit mode of the next page, which is mounted before this page is gone.
    if (openPageEditMode.value === mode) openPageEditMode.value = null
  })
}

export const togglePageEditMode = () => openPageEditMode.value?.['page-edit-mode-toggle']()
export const isPageEditing = () => openPageEditMode.value?.['page-edit-mode-state']() ?? false
