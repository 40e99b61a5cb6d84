import { useRouter } from 'vue-router'
import { isCloudMode } from '@/core/runtimeConfig'
import { isDesktopShell, isNativeApp } from '@/core/shells'
import { useAuthStore } from '@/core/useAuthStore'

/** Ends the session and shows the way back in. */
export function useSignOut() {
  const auth = useAuthStore()
  const router = useRouter()
  return async () => {
    auth.logout()
    // Away from home it is the cloud account that lets a person in.
    if (isCloudMode()) auth.logoutFromCloud()
    await router.push(isNativeApp() || isDesktopShell() ? '/connect' : '/login')
  }
}
