import { useRouter } from 'vue-router'
import { isCloudMode } from '@/core/runtimeConfig'
import { isDesktopShell, isNativeApp } from '@/core/shells'
import { forgetUnsaved, maySignOut } from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'

/** Ends the session and shows the way back in. */
export function useSignOut() {
  const auth = useAuthStore()
  const router = useRouter()
  return async () => {
    const signIn = isCloudMode() ? 'cloud' : 'hub'
    if (!(await maySignOut(signIn))) return
    forgetUnsaved(signIn)
    auth.logout()
    // Away from home it is the cloud account that lets a person in.
    if (isCloudMode()) auth.logoutFromCloud()
    await router.push(isNativeApp() || isDesktopShell() ? '/connect' : '/login')
  }
}
