import { useRouter } from 'vue-router'
import { isCloudMode } from '@/core/runtimeConfig'
import { isDesktopShell, isNativeApp } from '@/core/shells'
import { deleteAllUnsaved, confirmSignOut } from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'

/** Returns a function that signs the user out and opens the sign-in page. */
export function useSignOut() {
  const auth = useAuthStore()
  const router = useRouter()
  return async () => {
    const signInType = isCloudMode() ? 'cloud' : 'hub'
    if (!(await confirmSignOut(signInType))) return
    deleteAllUnsaved(signInType)
    auth.logout()
    // Outside the home the user is signed in through the cloud account, so sign out of that account
    // too.
    if (isCloudMode()) auth.logoutFromCloud()
    await router.push(isNativeApp() || isDesktopShell() ? '/connect' : '/login')
  }
}
