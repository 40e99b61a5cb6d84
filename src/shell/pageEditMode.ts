import { getCurrentScope, onScopeDispose, shallowRef } from 'vue'

export interface PageEditMode {
  'page-edit-mode-toggle': () => void
  'page-edit-mode-state': () => boolean
}

const published = shallowRef<PageEditMode | null>(null)

/**
 * Call this in a page that has an edit mode. The top bar then shows a button for it, as long as the
 * page is open.
 */
export function publishPageEditMode(mode: PageEditMode): void {
  published.value = mode
  if (!getCurrentScope()) return
  onScopeDispose(() => {
    // The next page is mounted before this one is gone, and may have set its own edit mode already.
    if (published.value === mode) published.value = null
  })
}

export const togglePageEditMode = () => published.value?.['page-edit-mode-toggle']()
export const isPageEditing = () => published.value?.['page-edit-mode-state']() ?? false
