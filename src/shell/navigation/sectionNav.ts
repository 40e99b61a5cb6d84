import { ref } from 'vue'

/**
 * Creates the state of a section's own sidebar. Call it once for each section: all components share
 * the result.
 */
export function createSectionNav() {
  /** True while the sidebar is open on a narrow screen, where it covers the page. */
  const sidebarOpen = ref(false)
  /** True while the sidebar is open on a wide screen, where it is beside the page. */
  const desktopSidebarOpen = ref(true)
  const isDesktop = ref(window.innerWidth >= 768)
  const isActive = ref(false)

  function toggleSidebar() {
    const isOpen = isDesktop.value ? desktopSidebarOpen : sidebarOpen
    isOpen.value = !isOpen.value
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
