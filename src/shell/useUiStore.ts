/*
 * Holds the open, pinned and selected state of the frame's sidebars and drawers, for components to
 * share. The pins and the agent button's visibility are read from storage when the store is
 * created and written back by the functions that storedToggle makes; the other values last only as
 * long as the store. The end of a session resets what belongs to the user's work.
 */
import { defineStore } from 'pinia'
import { ref, type Ref } from 'vue'
import { onSessionEnd } from '@/core/session'
import { readStored, writeStored } from '@/core/storage'

export type UserDrawerTab = 'user' | 'chats' | 'agent' | 'preferences'

/**
 * Which sidebar and drawer of the frame are open. Opening one of the two drawers closes the other.
 */
export const useUiStore = defineStore('ui', () => {
  const sidebarExpanded = ref(true)
  const mobileSidebarOpen = ref(false)
  const userDrawerOpen = ref(false)
  const userDrawerTab = ref<UserDrawerTab>('user')
  const userDrawerPinned = ref(readStored('userDrawerPinned') === 'true')
  const statusDrawerOpen = ref(false)
  const statusDrawerPinned = ref(readStored('statusDrawerPinned') === 'true')
  // Compares with 'false', so the button is shown if nothing is stored. The pins compare with
  // 'true' and start unpinned.
  const showAgentFab = ref(readStored('showAgentFab') !== 'false')
  const chatOpenPersonId = ref<string | null>(null)

  // The next user must not find the previous one's drawer or chat open. Pins and sidebars are left
  // as they are.
  onSessionEnd(() => {
    userDrawerOpen.value = false
    userDrawerTab.value = 'user'
    statusDrawerOpen.value = false
    chatOpenPersonId.value = null
  })

  function toggleSidebar() {
    sidebarExpanded.value = !sidebarExpanded.value
  }
  function toggleMobileSidebar() {
    mobileSidebarOpen.value = !mobileSidebarOpen.value
  }
  function closeMobileSidebar() {
    mobileSidebarOpen.value = false
  }

  function openUserDrawer(tab?: UserDrawerTab) {
    // Without a tab, the drawer opens on the one that was selected last.
    if (tab) userDrawerTab.value = tab
    userDrawerOpen.value = true
    statusDrawerOpen.value = false
  }
  function closeUserDrawer() {
    userDrawerOpen.value = false
  }
  function openChatWithPerson(userId: string) {
    // The person is set before the drawer opens. Closing the drawer doesn't clear this id.
    chatOpenPersonId.value = userId
    openUserDrawer('chats')
  }

  function openStatusDrawer() {
    statusDrawerOpen.value = true
    userDrawerOpen.value = false
  }
  function closeStatusDrawer() {
    statusDrawerOpen.value = false
  }
  function toggleStatusDrawer() {
    if (statusDrawerOpen.value) closeStatusDrawer()
    else openStatusDrawer()
  }

  // Makes a function that flips a flag and stores it as 'true' or 'false'. The key must be the one
  // from which the flag is read above, or the choice is lost on the next start.
  const storedToggle = (flag: Ref<boolean>, key: string) => () => {
    flag.value = !flag.value
    writeStored(key, String(flag.value))
  }

  return {
    sidebarExpanded,
    mobileSidebarOpen,
    userDrawerOpen,
    userDrawerTab,
    userDrawerPinned,
    statusDrawerOpen,
    statusDrawerPinned,
    showAgentFab,
    chatOpenPersonId,
    toggleSidebar,
    toggleMobileSidebar,
    closeMobileSidebar,
    openUserDrawer,
    closeUserDrawer,
    toggleUserDrawerPin: storedToggle(userDrawerPinned, 'userDrawerPinned'),
    openChatWithPerson,
    toggleShowAgentFab: storedToggle(showAgentFab, 'showAgentFab'),
    openStatusDrawer,
    closeStatusDrawer,
    toggleStatusDrawer,
    toggleStatusDrawerPin: storedToggle(statusDrawerPinned, 'statusDrawerPinned'),
  }
})
