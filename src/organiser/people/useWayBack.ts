import { watch } from 'vue'
import { onBeforeRouteUpdate, useRoute, useRouter } from 'vue-router'
import { useWideScreen } from '@/shell/useWideScreen'
import { usePeopleStore } from './usePeopleStore'

/**
 * On a phone a conversation covers the list of people. It has its own place in the history there, so
 * that "back" leads to the list and not out of the page.
 */
export function useWayBack() {
  const store = usePeopleStore()
  const route = useRoute()
  const router = useRouter()
  const wide = useWideScreen()
  const close = () => {
    store.activeConversationId = null
  }

  watch(
    () => Boolean(store.activeConversation),
    (open) => {
      if (open && !wide.value && !('chat' in route.query)) {
        void router.push({ query: { chat: null } })
      }
    },
    { immediate: true },
  )
  onBeforeRouteUpdate((to) => {
    if (!wide.value && !('chat' in to.query)) close()
  })

  return () => ('chat' in route.query ? router.back() : close())
}
