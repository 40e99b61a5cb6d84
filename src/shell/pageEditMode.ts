import { getCurrentScope, onScopeDispose, shallowRef } from 'vue'

export interface PageEditMode {
  'page-edit-mode-toggle': () => void
  'page-edit-mode-state': () => boolean
}

const published = shallowRef<PageEditMode | null>(null)

/** A page that can be edited hands its switch to the top bar for as long as it is shown. */
export function publishPageEditMode(mode: PageEditMode): void {
  published.value = mode
  if (!getCurrentScope()) return
  onScopeDispose(() => {
    // The next page may have published its own before this one is gone.
    if (published.value === mode) published.value = null
  })
}

export const togglePageEditMode = () => published.value?.['page-edit-mode-toggle']()
export const isPageEditing = () => published.value?.['page-edit-mode-state']() ?? false
