import { reactive } from 'vue'
import type { GalleryItem } from './types'

/** Photos that are ticked to be dealt with together. */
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
