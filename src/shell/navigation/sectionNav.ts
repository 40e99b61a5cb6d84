import { ref } from 'vue'

/** The second sidebar of a section: one state for the whole run, shared by all who ask. */
export function createSectionNav() {
  /** Over the page, on narrow screens. */
  const sidebarOpen = ref(false)
  /** Beside the page, on wide ones. */
  const desktopSidebarOpen = ref(true)
  const isDesktop = ref(window.innerWidth >= 768)
  const isActive = ref(false)

  function toggleSidebar() {
    const flag = isDesktop.value ? desktopSidebarOpen : sidebarOpen
    flag.value = !flag.value
  }
  function closeSidebar() {
    sidebarOpen.value = false
  }
  function setActive(active: boolean) {
    isActive.value = active
    if (!active) closeSidebar()
  }

  return {
    isActive,
    setActive,
    shared: { sidebarOpen, desktopSidebarOpen, isDesktop, toggleSidebar, closeSidebar },
  }
}

export type SectionNav = ReturnType<typeof createSectionNav>
