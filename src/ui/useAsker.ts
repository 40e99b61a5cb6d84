import { computed, getCurrentInstance, onActivated, onDeactivated, onScopeDispose, ref } from 'vue'

/** What the kit needs of the app. `App.vue` passes it in when the app starts. */
interface Surroundings {
  toast(type: 'success' | 'error', message: string): void
  /** Returns a function that returns true as long as the same user is still signed in. */
  sameSession(): () => boolean
  pageName(): string
}

let around: Surroundings = { toast() {}, sameSession: () => () => true, pageName: () => '' }
export const handInSurroundings = (given: Surroundings) => {
  around = given
}

/**
 * Shows the outcome of a request in toasts, even if the user has left the page by then. Call the
 * returned function when the request starts: it remembers the session and the page's name.
 */
export function useAsker() {
  let isGone = false
  onScopeDispose(() => (isGone = true))
  // A component in `<KeepAlive>` can't show the error either while it is inactive.
  if (getCurrentInstance()) {
    onDeactivated(() => (isGone = true))
    onActivated(() => (isGone = false))
  }

  return () => {
    const isSame = around.sameSession()
    const page = isGone ? '' : around.pageName()
    /** If the user has left the page, the toast names it. */
    const refused = (reason: string) => {
      if (isSame()) around.toast('error', isGone && page ? `${reason} (${page})` : reason)
    }
    return {
      isSame,
      refused,
      refusedIfGone: (reason: string) => isGone && refused(reason),
      done: (text: string) => isSame() && around.toast('success', text),
    }
  }
}

/**
 * Returns a ref for an error text that the component shows in its own way. Set it to `''` before
 * each request. If the component is gone when an error is set, a toast shows it instead.
 */
export function useRefusal() {
  const text = ref('')
  const ask = useAsker()
  let asker = ask()
  return computed({
    get: () => text.value,
    set(next) {
      text.value = next
      if (next) asker.refusedIfGone(next)
      else asker = ask()
    },
  })
}
