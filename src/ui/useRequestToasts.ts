import { computed, getCurrentInstance, onActivated, onDeactivated, onScopeDispose, ref } from 'vue'

/**
 * What the components in `src/ui` need from the rest of the app. `App.vue` passes it in when the
 * app starts.
 */
interface AppServices {
  toast(type: 'success' | 'error', message: string): void
  /** Returns a function that returns true as long as the same user is still signed in. */
  sameSession(): () => boolean
  pageName(): string
}

let appServices: AppServices = { toast() {}, sameSession: () => () => true, pageName: () => '' }
export const setAppServices = (services: AppServices) => {
  appServices = services
}

/**
 * Shows the outcome of a request in toasts, even if the user has left the page by then. Call the
 * returned function when the request starts: it remembers the session and the page's name.
 */
export function useRequestToasts() {
  let isGone = false
  onScopeDispose(() => (isGone = true))
  // An inactive component in `<KeepAlive>` isn't visible, so its errors also have to be shown in
  // toasts.
  if (getCurrentInstance()) {
    onDeactivated(() => (isGone = true))
    onActivated(() => (isGone = false))
  }

  return () => {
    const isSameSession = appServices.sameSession()
    const page = isGone ? '' : appServices.pageName()
    /** If the user has left the page, the toast names the page. */
    const showError = (reason: string) => {
      if (isSameSession())
        appServices.toast('error', isGone && page ? `${reason} (${page})` : reason)
    }
    return {
      isSameSession,
      showError,
      showErrorIfGone: (reason: string) => isGone && showError(reason),
      done: (text: string) => isSameSession() && appServices.toast('success', text),
    }
  }
}

/**
 * Returns a ref for an error text that the component shows in its own way. Set it to `''` before
 * each request. If the component is gone when an error is set, a toast shows it instead.
 */
export function useErrorText() {
  const text = ref('')
  const beginRequest = useRequestToasts()
  let toasts = beginRequest()
  return computed({
    get: () => text.value,
    set(next) {
      text.value = next
      if (next) toasts.showErrorIfGone(next)
      else toasts = beginRequest()
    },
  })
}
