import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { plainPath } from './plainPath'
import { createSectionNav } from './sectionNav'

const nav = createSectionNav()

export function useRoomsNav() {
  const route = useRoute()
  const currentPageLabel = computed(() =>
    ['/rooms', '/rooms/overview'].includes(plainPath(route.path)) ? 'Rooms' : 'Room',
  )
  return {
    ...nav.shared,
    isRoomsActive: nav.isActive,
    setRoomsActive: nav.setActive,
    currentPageLabel,
  }
}
