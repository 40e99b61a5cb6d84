import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/**
 * Returns a function that opens another page after a delay, so that the user can read a message
 * first. It does nothing if the user has left the page by then.
 */
export function useDelayedRedirect() {
  const router = useRouter()
  let redirectTimer: number | undefined
  let isDisposed = false
  onScopeDispose(() => {
    isDisposed = true
    window.clearTimeout(redirectTimer)
  })
  return (path: string, delay: number) => {
    if (!isDisposed) redirectTimer = window.setTimeout(() => void router.push(path), delay)
  }
}
