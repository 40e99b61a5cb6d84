import type { Tokens } from './accounts'
import { openCloudHub } from './cloud/openCloudHub'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { isCloudMode } from './runtimeConfig'
import { desktopBridge } from './shells'
import { tabStorage, readStored, writeStored } from './storage'

/*
 * Two external services send the user back to this app: the cloud service after a sign-in, and the
 * music service after the user has allowed the home to use an account.
 */

/** This value is registered with the music service, so it can't be changed here. */
const MUSIC_STATE = 'xnjl_cqvznvj_jdye'
const INTEGRATION_KEY = 'spotify_integration_id'
const CLOUD_HUB_KEY = 'yavo_music_account_hub'

export const isMusicCallback = (query: URLSearchParams): boolean =>
  query.get('state') === MUSIC_STATE && ['code', 'error'].some((key) => query.get(key))

/** What the music service's window reports to the window that opened it. */
export type MusicReport = 'spotify_auth_complete' | 'spotify_auth_refused'

export const MUSIC_REFUSED = 'The Spotify account was not connected.'

/**
 * Remembers for which integration the user is connecting an account, and in cloud mode also at which
 * hub. It is stored for this browser tab, and for the windows that the tab opens. Null forgets it.
 */
export function expectMusicAccount(integrationId: string | null) {
  const cloudHubId = integrationId && isCloudMode() ? useWebrtcStore().hubId : null
  writeStored(INTEGRATION_KEY, integrationId, tabStorage)
  writeStored(CLOUD_HUB_KEY, cloudHubId, tabStorage)
}

/**
 * Connects a music account. Throws if the user didn't begin this in the same browser tab, or in the
 * tab that opened this window.
 */
export async function connectMusicAccount(code: string): Promise<void> {
  const integrationId = readStored(INTEGRATION_KEY, tabStorage)
  if (!integrationId) {
    throw new Error('No integration ID in session. Please try connecting Spotify again.')
  }
  // Without a relay, the code would go to the cloud service instead of the hub.
  const cloudHubId = readStored(CLOUD_HUB_KEY, tabStorage)
  if (cloudHubId) await openCloudHub(cloudHubId)
  const { useMediaPlayersStore } = await import('@/media/useMediaPlayersStore')
  await useMediaPlayersStore().completeSpotifyAuth(integrationId, code)
  expectMusicAccount(null)
}

/**
 * Returns the tokens from the page's address. In the desktop app, the operating system passes them
 * to the app.
 */
export async function receiveTokens(query: URLSearchParams): Promise<Tokens | null> {
  const tokens = tokensOf(query)
  if (tokens) {
    console.log('[OAuth] Processing callback from URL params')
    return tokens
  }
  const bridge = desktopBridge()
  if (!bridge?.onOAuthCallback) return null
  const link = await new Promise<string>((resolve) => bridge.onOAuthCallback?.(resolve))
  return tokensOfLink(link)
}

function tokensOf(query: URLSearchParams): Tokens | null {
  const accessToken = query.get('accessToken')
  const refreshToken = query.get('refreshToken')
  return accessToken && refreshToken ? { accessToken, refreshToken } : null
}

export function tokensOfLink(link: string): Tokens | null {
  try {
    const query = new URL(link.replace(/^hub:\/\//, 'https://')).searchParams
    if (!query.get('accessToken')) query.set('accessToken', query.get('token') ?? '')
    const tokens = tokensOf(query)
    if (!tokens) console.error('[OAuth] Missing tokens in callback')
    return tokens
  } catch {
    // Don't log the error, because its message can contain the link with the tokens.
    console.error('[OAuth] Failed to parse callback URL')
    return null
  }
}
