import { reactive } from 'vue'
import type { GalleryItem } from './types'

/** The state of the selection mode, in which the user selects several photos for one action. */
export function useSelection() {
  const selection = reactive({
    active: false,
    ids: new Set<string>(),
    toggle({ id }: GalleryItem) {
      if (!selection.ids.delete(id)) selection.ids.add(id)
    },
    begin() {
      selection.active = true
    },
    leave() {
      selection.active = false
      selection.ids.clear()
    },
  })
  return selection
}

export type Selection = ReturnType<typeof useSelection>
