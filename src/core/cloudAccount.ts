import { computed, ref, shallowRef } from 'vue'
import {
  hasResponse,
  requestCloudUser,
  signOutReasonOf,
  failedOutcome,
  requestCloudSignIn,
  type CloudUser,
  type Outcome,
  type Tokens,
} from './accounts'
import { unlessAborted } from './signInAttempt'
import { isPageUnloading } from './pageUnloading'
import { getRuntimeConfig, isCloudMode } from './runtimeConfig'
import {
  signOutReason,
  endSession,
  HUB_UNREACHABLE,
  resumeWhenReachable,
  type SignOutReason,
} from './session'

export type TokenKey = 'accessToken' | 'refreshToken' | 'cloudAccessToken' | 'cloudRefreshToken'

/** The session at the cloud account. It is independent of the session at a hub. */
export function cloudAccount(
  readToken: (key: TokenKey) => string | null,
  storeToken: (key: TokenKey, value: string | null) => void,
) {
  const cloudAccessToken = ref(readToken('cloudAccessToken'))
  const cloudUser = shallowRef<CloudUser | null>(null)
  const isCloudAuthenticated = computed(() => Boolean(cloudAccessToken.value))

  async function loginToCloud(email: string, password: string): Promise<Outcome> {
    try {
      const { cloudApiUrl } = getRuntimeConfig()
      await takeCloudTokens(await unlessAborted(requestCloudSignIn(cloudApiUrl, email, password)))
      return { success: true }
    } catch (error) {
      return failedOutcome('Cloud login failed', error)
    }
  }

  async function takeCloudTokens({ accessToken, refreshToken }: Tokens): Promise<void> {
    signOutReason.value = null
    cloudAccessToken.value = accessToken
    storeToken('cloudAccessToken', accessToken)
    storeToken('cloudRefreshToken', refreshToken)
    await fetchCloudUser()
  }

  async function fetchCloudUser(): Promise<void> {
    const access = cloudAccessToken.value
    if (!access) return
    try {
      const user = await requestCloudUser(getRuntimeConfig().cloudApiUrl, access)
      if (access === cloudAccessToken.value) cloudUser.value = user
    } catch (error) {
      if (access !== cloudAccessToken.value || isPageUnloading()) return
      const reason = signOutReasonOf(error)
      if (reason !== HUB_UNREACHABLE) endCloudSession(reason)
      // In cloud mode, the session depends on the cloud account, so interrupt it until the cloud
      // service can be reached. In other modes nothing has to be done, because the list of cloud
      // hubs shows the error.
      else if (isCloudMode()) void resumeWithCloud(access)
    }
  }

  function resumeWithCloud(access: string) {
    const { cloudApiUrl } = getRuntimeConfig()
    endSessionInCloudMode(HUB_UNREACHABLE)
    return resumeWhenReachable(
      () => !cloudAccessToken.value && readToken('cloudAccessToken') === access,
      () => hasResponse(requestCloudUser(cloudApiUrl, access)),
      () => (cloudAccessToken.value = access),
    )
  }

  function logoutFromCloud() {
    cloudUser.value = null
    if (isStoredSignIn()) storeToken('cloudRefreshToken', null)
    endCloudSession()
  }

  function endCloudSession(reason?: SignOutReason) {
    if (isStoredSignIn()) storeToken('cloudAccessToken', null)
    endSessionInCloudMode(reason)
  }

  /**
   * True if the browser's storage still contains the token that this page uses. Another tab may
   * have signed out, or signed in another user.
   */
  const isStoredSignIn = () => readToken('cloudAccessToken') === cloudAccessToken.value

  function endSessionInCloudMode(reason?: SignOutReason) {
    cloudAccessToken.value = null
    if (isCloudMode()) endSession(reason)
  }

  function syncWithOtherTabs() {
    if (!cloudAccessToken.value || isStoredSignIn()) return
    cloudUser.value = null
    endSessionInCloudMode()
  }

  return {
    cloudAccessToken,
    cloudUser,
    isCloudAuthenticated,
    loginToCloud,
    takeCloudTokens,
    fetchCloudUser,
    logoutFromCloud,
    syncWithOtherTabs,
  }
}
