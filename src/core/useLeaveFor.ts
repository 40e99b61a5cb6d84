import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/** Leads on from a page once what it says can have been read, but nobody who has left it by then. */
export function useLeaveFor() {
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
