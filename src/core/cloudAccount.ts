import { computed, ref, shallowRef } from 'vue'
import {
  answersFor,
  cloudPersonAt,
  endReason,
  failed,
  signInToCloudAt,
  type CloudUser,
  type Outcome,
  type Tokens,
} from './accounts'
import { unlessLeft } from './entry'
import { isPageLeaving } from './pageLeaving'
import { getRuntimeConfig, isCloudMode } from './runtimeConfig'
import { endedBy, endSession, HOME_AWAY, returnWithHome, type EndReason } from './session'

export type TokenKey = 'accessToken' | 'refreshToken' | 'cloudAccessToken' | 'cloudRefreshToken'

/** The session at the cloud account. It is independent of the session at a hub. */
export function cloudAccount(
  stored: (key: TokenKey) => string | null,
  keep: (key: TokenKey, value: string | null) => void,
) {
  const cloudAccessToken = ref(stored('cloudAccessToken'))
  const cloudUser = shallowRef<CloudUser | null>(null)
  const isCloudAuthenticated = computed(() => Boolean(cloudAccessToken.value))

  async function loginToCloud(email: string, password: string): Promise<Outcome> {
    try {
      const { cloudApiUrl } = getRuntimeConfig()
      await takeCloudTokens(await unlessLeft(signInToCloudAt(cloudApiUrl, email, password)))
      return { success: true }
    } catch (error) {
      return failed('Cloud login failed', error)
    }
  }

  async function takeCloudTokens({ accessToken, refreshToken }: Tokens): Promise<void> {
    endedBy.value = null
    cloudAccessToken.value = accessToken
    keep('cloudAccessToken', accessToken)
    keep('cloudRefreshToken', refreshToken)
    await fetchCloudUser()
  }

  async function fetchCloudUser(): Promise<void> {
    const access = cloudAccessToken.value
    if (!access) return
    try {
      const person = await cloudPersonAt(getRuntimeConfig().cloudApiUrl, access)
      if (access === cloudAccessToken.value) cloudUser.value = person
    } catch (error) {
      if (access !== cloudAccessToken.value || isPageLeaving()) return
      const reason = endReason(error)
      if (reason !== HOME_AWAY) endCloudSession(reason)
      // Outside cloud mode, the user is just about to open the list of cloud hubs, and that list
      // shows the error.
      else if (isCloudMode()) void returnWithCloud(access)
    }
  }

  function returnWithCloud(access: string) {
    const { cloudApiUrl } = getRuntimeConfig()
    leave(HOME_AWAY)
    return returnWithHome(
      () => !cloudAccessToken.value && stored('cloudAccessToken') === access,
      () => answersFor(cloudPersonAt(cloudApiUrl, access)),
      () => (cloudAccessToken.value = access),
    )
  }

  function logoutFromCloud() {
    cloudUser.value = null
    if (ownsStored()) keep('cloudRefreshToken', null)
    endCloudSession()
  }

  function endCloudSession(reason?: EndReason) {
    if (ownsStored()) keep('cloudAccessToken', null)
    leave(reason)
  }

  /**
   * True if the token in the browser's storage is still that of this page. Another tab may have
   * signed out, or signed in another user.
   */
  const ownsStored = () => stored('cloudAccessToken') === cloudAccessToken.value

  function leave(reason?: EndReason) {
    cloudAccessToken.value = null
    if (isCloudMode()) endSession(reason)
  }

  function followOtherTabs() {
    if (!cloudAccessToken.value || ownsStored()) return
    cloudUser.value = null
    leave()
  }

  return {
    cloudAccessToken,
    cloudUser,
    isCloudAuthenticated,
    loginToCloud,
    takeCloudTokens,
    fetchCloudUser,
    logoutFromCloud,
    followOtherTabs,
  }
}
