import { useRouter } from 'vue-router'
import { hasEnteredCloudMode, isCloudMode } from '@/core/runtimeConfig'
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
    if (isNativeApp() || isDesktopShell()) return void (await router.push('/connect'))
    await router.push('/login')
    // The page is still in cloud mode, and would ask for the cloud account instead of the hub's.
    if (hasEnteredCloudMode()) window.location.reload()
  }
}
