import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/**
 * Returns a function that opens another page after a delay, so that the user can read a message
 * first. It does nothing if the user has left the page by then.
 */
export function useDelayedRedirect() {
  const router = useRouter()
  let leaving: number | undefined
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    window.clearTimeout(leaving)
  })
  return (path: string, delay: number) => {
    if (!isLeft) leaving = window.setTimeout(() => void router.push(path), delay)
  }
}
