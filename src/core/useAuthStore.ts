import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import {
  hasResponse,
  signOutReasonOf,
  failedOutcome,
  failureText,
  requestUser,
  requestRegistration,
  requestNewToken,
  requestSignIn,
  parseSignIn,
  type Outcome,
  type SignIn,
} from './accounts'
import { singleFlight } from './async'
import { cloudAccount, type TokenKey } from './cloudAccount'
import { saveConnection } from './connect/savedConnections'
import { SignInAborted, unlessAborted } from './signInAttempt'
import { afterFirstScreen } from './firstScreen'
import { pollUserRole } from './pollUserRole'
import { transportHooks } from './transportHooks'
import { fetchHubInfo } from './hubInfo'
import { isPageUnloading } from './pageUnloading'
import {
  chosenHub,
  getRuntimeConfig,
  hubHost,
  isCloudMode,
  isDesktopShell,
  isLocalMode,
  isNativeApp,
  setActiveHub,
} from './runtimeConfig'
import {
  endSession,
  HUB_UNREACHABLE,
  resumeWhenReachable,
  sameSession,
  startSession,
  type SignOutReason,
} from './session'
import { readStored, writeStored } from './storage'
import { ApiError, isRefusedByServer, UNREACHABLE_TEXT } from './transport'
import { useSocketStore } from './useSocketStore'
import type { User } from './user'

/** The storage key for the hub that issued the tokens. Its value has the form of `chosenHub`. */
const TOKEN_HUB_KEY = 'yavo_signed_in_at'
const HUB_ID_KEY = 'yavo_signed_in_hub'

/** The user's sign-in at a hub, and the separate sign-in at the cloud account. */
export const useAuthStore = defineStore('auth', () => {
  // In the desktop app, the session ends when the window is closed.
  const storage = isDesktopShell() ? () => sessionStorage : () => localStorage
  const readToken = (key: TokenKey) => readStored(key, storage)
  const storeToken = (key: TokenKey, value: string | null) => writeStored(key, value, storage)
  const storeTokenHub = () => writeStored(TOKEN_HUB_KEY, chosenHub(), storage)

  // Use the stored tokens only for the hub that issued them. The user may have chosen another hub
  // since then, and the cloud service has accounts of its own.
  const isTokenOfThisHub =
    !isCloudMode() && [null, chosenHub()].includes(readStored(TOKEN_HUB_KEY, storage))
  const readTokenForHub = (key: TokenKey) => (isTokenOfThisHub ? readToken(key) : null)
  const accessToken = ref(readTokenForHub('accessToken'))
  // Earlier versions didn't store which hub issued the tokens, so store the present hub now.
  if (accessToken.value) storeTokenHub()
  const refreshToken = ref(readTokenForHub('refreshToken'))
  const user = shallowRef<User | null>(null)
  pollUserRole(user)
  /**
   * The id of the home that the user is signed in to, or null while it is unknown. The hub's
   * address doesn't identify a home, because in another network another hub can have the same
   * address.
   */
  const hubId = ref(isTokenOfThisHub ? readStored(HUB_ID_KEY, storage) : null)
  const { syncWithOtherTabs: followCloudSignOut, ...cloud } = cloudAccount(readToken, storeToken)
  /**
   * True if the hub has refused the password. False if the sign-in failed for another reason, such
   * as a hub that can't be reached.
   */
  const loginRefused = ref(false)
  /** The hub's own message if it refuses to check passwords, for example after too many attempts. */
  const loginLockedText = ref('')

  const token = computed(() => accessToken.value)
  const isAuthenticated = computed(() => Boolean(accessToken.value))
  const isAdmin = computed(() => user.value?.role === 'admin')

  /**
   * True if the browser's storage still contains the tokens that this page uses. Another tab may
   * have signed out, or signed in another user.
   */
  const isStoredSignIn = () =>
    refreshToken.value
      ? readToken('refreshToken') === refreshToken.value
      : readToken('accessToken') === accessToken.value

  /**
   * The access token before the last renewal. If the hub refuses a request that was still sent with
   * the old token, the request is repeated with the new one.
   */
  let replacedToken: string | null = null

  function storeHubId(id: string | null) {
    hubId.value = id
    writeStored(HUB_ID_KEY, id, storage)
  }

  /**
   * Loads and stores the id of the hub that has just accepted the user's token. It runs in the
   * background, after the first screen is drawn.
   */
  async function loadHubId() {
    const isSameSession = sameSession()
    const { apiUrl } = getRuntimeConfig()
    await afterFirstScreen()
    const info = await fetchHubInfo(apiUrl)
    if (!info || !isSameSession() || !isStoredSignIn()) return
    storeHubId(typeof info.hubId === 'string' ? info.hubId : null)
  }

  function applySignIn(signIn: SignIn) {
    endSession()
    replacedToken = null
    accessToken.value = signIn.accessToken
    refreshToken.value = signIn.refreshToken
    user.value = signIn.user
    storeTokenHub()
    // Other tabs notice each write separately, and recognise a new user by the refresh token. So
    // store that token first. Otherwise the other tabs would adopt the new access token for their
    // old user.
    storeToken('refreshToken', signIn.refreshToken)
    storeToken('accessToken', signIn.accessToken)
    storeHubId(null)
    void loadHubId()
    // A connection that is still open belongs to the previous user or hub, so replace it.
    const socket = useSocketStore()
    socket.disconnect()
    socket.connect(signIn.accessToken, { confirmToken })
    startSession()
    // Some hubs don't return the user when they accept a sign-in.
    if (!signIn.user) void checkAuth()
  }

  async function login(email: string, password: string): Promise<boolean> {
    loginRefused.value = false
    loginLockedText.value = ''
    try {
      applySignIn(await unlessAborted(requestSignIn(getRuntimeConfig().apiUrl, email, password)))
      return true
    } catch (error) {
      const { status, data } = error instanceof ApiError ? error : { status: 0 }
      loginRefused.value = [400, 401, 403].includes(status) || isRefusedByServer(error)
      if ([423, 429].includes(status) && data) loginLockedText.value = failureText(error, '')
      console.error('Login failed:', failureText(error, 'no answer'))
      return false
    }
  }

  async function register(
    identifier: string,
    name: string,
    password: string,
    email?: string,
  ): Promise<Outcome> {
    try {
      const { apiUrl, cloudApiUrl } = getRuntimeConfig()
      if (!isLocalMode()) {
        const account = { email: identifier, name, password }
        const data = await unlessAborted(requestRegistration(cloudApiUrl, account))
        return { success: true, data }
      }
      const account = { username: identifier, displayName: name, password, email }
      const data = await unlessAborted(requestRegistration(apiUrl, account))
      const signIn = parseSignIn(data)
      if (signIn) applySignIn(signIn)
      return { success: true, data }
    } catch (error) {
      return failedOutcome('Registration failed', error)
    }
  }

  async function loginToHub(
    ip: string,
    port: number,
    email: string,
    password: string,
    remember = true,
  ): Promise<Outcome> {
    try {
      const apiUrl = `http://${hubHost(ip, port)}/api`
      const signIn = await unlessAborted(requestSignIn(apiUrl, email, password))
      setActiveHub(ip, port)
      applySignIn(signIn)
      if (remember) {
        const name = signIn.user?.name || `ZediRaro (${ip})`
        await saveConnection({ id: `${ip}:${port}`, name, ip, port, isCloud: false })
      }
      return { success: true }
    } catch (error) {
      return failedOutcome('Hub login failed', error)
    }
  }

  async function loginWithOAuth(provider: string): Promise<Outcome> {
    try {
      const { cloudApiUrl } = getRuntimeConfig()
      if (!isCloudMode()) {
        return { success: false, error: 'OAuth is only available in cloud mode' }
      }
      window.location.assign(`${cloudApiUrl}/api/auth/${encodeURIComponent(provider)}`)
      return { success: true }
    } catch (error) {
      return failedOutcome('OAuth login failed', error)
    }
  }

  async function handleOAuthCallback(access: string, refresh: string | null): Promise<boolean> {
    const tokens = { accessToken: access, refreshToken: refresh }
    try {
      if (isCloudMode()) {
        await cloud.takeCloudTokens(tokens)
        return cloud.isCloudAuthenticated.value
      }
      applySignIn({ ...tokens, user: await unlessAborted(requestHubUser(access)) })
      console.log('[AuthStore] OAuth callback processed')
      return true
    } catch (error) {
      console.error(
        '[AuthStore] OAuth callback processing failed:',
        failureText(error, 'no answer'),
      )
      if (!(error instanceof SignInAborted)) logout()
      return false
    }
  }

  function logout(reason?: SignOutReason) {
    if (!accessToken.value || isStoredSignIn()) {
      storeToken('refreshToken', null)
      storeToken('accessToken', null)
      writeStored(TOKEN_HUB_KEY, null, storage)
      writeStored(HUB_ID_KEY, null, storage)
    }
    leaveHub(reason)
    console.log('[AuthStore] Socket disconnected on logout')
  }

  /**
   * Follows what other tabs have stored. Signing out in one tab signs out in all, and a token that
   * another tab has renewed is used here, too.
   */
  function syncWithOtherTabs() {
    if (!accessToken.value) return
    if (!isStoredSignIn()) {
      leaveHub()
      return
    }
    const renewedToken = readToken('accessToken')
    if (renewedToken && renewedToken !== accessToken.value) applyRenewedToken(renewedToken)
  }
  globalThis.addEventListener?.('storage', ({ storageArea }) => {
    if (storageArea !== storage()) return
    syncWithOtherTabs()
    followCloudSignOut()
  })

  function applyRenewedToken(access: string) {
    replacedToken = accessToken.value
    accessToken.value = access
    useSocketStore().renewToken(access)
  }

  /**
   * Signs the user out until the next start, but keeps the stored tokens. Returns a function that
   * signs in again.
   */
  function leaveHub(reason?: SignOutReason): () => void {
    const [access, refresh, id] = [accessToken.value, refreshToken.value, hubId.value]
    replacedToken = null
    accessToken.value = null
    refreshToken.value = null
    hubId.value = null
    user.value = null
    useSocketStore().disconnect()
    endSession(reason)
    return () => {
      accessToken.value = access
      refreshToken.value = refresh
      hubId.value = id
      if (!access) return
      void checkAuth()
      startSession()
    }
  }

  /**
   * Checks the stored sign-in at the hub, and returns whether the user is signed in. If the hub
   * can't be reached, the session is only interrupted, and continues later.
   */
  async function checkAuth(): Promise<boolean> {
    const access = accessToken.value
    if (!access) return false
    const isSameSession = sameSession()
    try {
      if (isNativeApp() && !/^https?:/.test(getRuntimeConfig().apiUrl)) {
        console.warn('[AuthStore] No active hub API URL, clearing stale tokens')
        logout()
        return false
      }
      const socket = useSocketStore()
      if (!socket.connected) {
        socket.connect(access, { confirmToken })
        console.log('[AuthStore] Socket reconnected on checkAuth')
      }
      const checkedUser = await loadUserOrRenew(access)
      if (isSameSession()) {
        user.value = checkedUser
        void loadHubId()
      }
    } catch (error) {
      const reason = await reasonToEnd(error)
      if (isSameSession() && !isPageUnloading()) {
        console.error('[AuthStore] Auth check failed:', failureText(error, 'no answer'))
        if (reason === HUB_UNREACHABLE) void resumeWithHub(access, leaveHub(reason))
        else logout(reason)
      }
    }
    return isAuthenticated.value
  }

  function resumeWithHub(access: string, continueSession: () => void) {
    const isSameSession = sameSession()
    const key = readToken('refreshToken') ? 'refreshToken' : 'accessToken'
    const storedToken = readToken(key)
    const id = readStored(HUB_ID_KEY, storage)
    const { apiUrl, hub } = getRuntimeConfig()
    return resumeWhenReachable(
      () => isSameSession() && storedToken !== null && readToken(key) === storedToken,
      async () =>
        (!hub || (await isHubAt(apiUrl, id))) && hasResponse(requestUser(userUrl(apiUrl), access)),
      continueSession,
    )
  }

  /**
   * True if the home's own hub doesn't respond at its address, because the device is in another
   * network. Only a hub that the user has chosen is checked: a hub that serves the page itself is
   * always the right one.
   */
  async function isHomeAway(): Promise<boolean> {
    const { apiUrl, hub } = getRuntimeConfig()
    return Boolean(hub && hubId.value) && !(await isHubAt(apiUrl, hubId.value))
  }

  /**
   * Returns the reason for ending the session after a failed request. In another network, another
   * hub may have the home's address and refuse the token. The reason is then `HUB_UNREACHABLE`, so
   * that the session continues when the device is back in the home's network.
   */
  async function reasonToEnd(error: unknown): Promise<SignOutReason> {
    const reason = signOutReasonOf(error)
    return reason !== HUB_UNREACHABLE && (await isHomeAway()) ? HUB_UNREACHABLE : reason
  }

  async function loadUserOrRenew(access: string): Promise<User> {
    try {
      return await requestHubUser(access)
    } catch (error) {
      const isRefused = error instanceof ApiError && error.status === 401
      if (!isRefused || !(refreshToken.value || isRefusedByServer(error))) throw error
      const renewedToken = await renewAfterRefusal(access)
      // If the hub has refused the renewal as well, the user is signed out by now.
      if (!renewedToken) throw new Error('The token could not be renewed', { cause: error })
      return requestHubUser(renewedToken)
    }
  }

  const refreshAccessToken = singleFlight(async (): Promise<boolean> => {
    const refresh = refreshToken.value
    const isSameSession = sameSession()
    if (!refresh) {
      console.warn('[AuthStore] No refresh token available')
      return false
    }
    // In another network, the home's address can belong to another hub, which must not get this
    // token.
    if ((await isHomeAway()) || !isSameSession()) return false
    try {
      const renewedToken = await requestNewToken(getRuntimeConfig().apiUrl, refresh)
      if (!isSameSession()) return false
      if (isStoredSignIn()) storeToken('accessToken', renewedToken)
      applyRenewedToken(renewedToken)
      void loadHubId()
      console.log('[AuthStore] Access token refreshed successfully')
      return true
    } catch (error) {
      if (!isSameSession()) return false
      console.error('[AuthStore] Token refresh failed:', failureText(error, 'no answer'))
      // A hub that is still starting has not refused the token. The session stays, and the next
      // request tries again.
      const reason = await reasonToEnd(error)
      if (isSameSession() && reason !== HUB_UNREACHABLE) logout(reason)
      return false
    }
  })

  /**
   * Returns the token with which a refused request can be repeated. Returns null if there is none:
   * the user has been signed out, or the refused token belonged to an earlier user. Throws if the
   * home can't be reached, because then its hub hasn't refused anything.
   */
  async function renewAfterRefusal(refusedToken: string): Promise<string | null> {
    if (refusedToken === replacedToken) return accessToken.value
    if (refusedToken !== accessToken.value) return null
    if (await refreshAccessToken()) return accessToken.value
    if (refusedToken !== accessToken.value) return null
    if (refreshToken.value || (await isHomeAway())) throw new TypeError(UNREACHABLE_TEXT)
    if (refusedToken === accessToken.value) logout('auth.sessionExpired')
    return null
  }

  /**
   * Checks a token with which the hub has refused the live connection, and renews it if it has
   * expired.
   */
  async function confirmToken(refusedToken: string): Promise<void> {
    if (!refusedToken || (await isHomeAway()) || refusedToken !== accessToken.value) return
    const isSameSession = sameSession()
    try {
      await loadUserOrRenew(refusedToken)
    } catch (error) {
      console.warn('[AuthStore] Token not confirmed:', failureText(error, 'no answer'))
      const reason = signOutReasonOf(error)
      if (isSameSession() && reason !== HUB_UNREACHABLE) logout(reason)
    }
  }

  return {
    accessToken,
    refreshToken,
    user,
    hubId,
    loginRefused,
    loginLockedText,
    token,
    isAuthenticated,
    isAdmin,
    login,
    register,
    loginToHub,
    loginWithOAuth,
    handleOAuthCallback,
    logout,
    leaveHub,
    checkAuth,
    refreshAccessToken,
    renewAfterRefusal,
    confirmToken,
    ...cloud,
  }
})

transportHooks.userCredential = () => {
  const { token, renewAfterRefusal } = useAuthStore()
  return token ? { token, onRefused: () => renewAfterRefusal(token) } : null
}

/**
 * True if the hub at this address has this id. In another network the address can belong to another
 * hub, which must not get a token.
 */
async function isHubAt(apiUrl: string, id: string | null): Promise<boolean> {
  const info = await fetchHubInfo(apiUrl)
  return info !== null && (id === null || info.hubId === id)
}

const userUrl = (apiUrl: string) => `${apiUrl}/users/me`
const requestHubUser = (token: string) => requestUser(userUrl(getRuntimeConfig().apiUrl), token)

/** True if the user may open the app's pages. In cloud mode, that depends on the cloud account. */
export const isSignedIn = (): boolean =>
  isCloudMode() ? useAuthStore().isCloudAuthenticated : useAuthStore().isAuthenticated
