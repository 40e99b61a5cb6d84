/*
 * Offers the state of the rooms section under names of its own, plus a label that follows the
 * route.
 */
import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { plainPath } from './plainPath'
import { createSectionNav } from './sectionNav'

/**
 * Created once per module, so that callers share one state.
 */
export const roomsNav = createSectionNav()

export function useRoomsNav() {
  const route = useRoute()
  const currentPageLabel = computed(() =>
    ['/rooms', '/rooms/overview'].includes(plainPath(route.path)) ? 'Rooms' : 'Room',
  )
  return {
    ...roomsNav.shared,
    isRoomsActive: roomsNav.isActive,
    setRoomsActive: roomsNav.setActive,
    currentPageLabel,
  }
}
