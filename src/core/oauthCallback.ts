import type { Tokens } from './accounts'
import { desktopBridge } from './shells'
import { ofThisTab, readStored, writeStored } from './storage'

/*
 * Two outside services send people back to this client: the cloud, which signs them in, and the
 * music service, which lets the home play from an account.
 */

/** Fixed by what is registered with the music service. */
const MUSIC_STATE = 'xnjl_cqvznvj_jdye'
const INTEGRATION_KEY = 'spotify_integration_id'

export const isMusicCallback = (query: URLSearchParams): boolean =>
  query.get('state') === MUSIC_STATE && ['code', 'error'].some((key) => query.get(key))

/** What the window of the music service reports to the one that opened it. */
export type MusicReport = 'spotify_auth_complete' | 'spotify_auth_refused'

export const MUSIC_REFUSED = 'The Spotify account was not connected.'

/** Names what the authorisation is for, for this tab and the windows that it opens; null ends it. */
export const expectMusicAccount = (integrationId: string | null) =>
  writeStored(INTEGRATION_KEY, integrationId, ofThisTab)

/** Acts only where this browser tab, or the window that opened it, began the authorisation. */
export async function connectMusicAccount(code: string): Promise<void> {
  const integrationId = readStored(INTEGRATION_KEY, ofThisTab)
  if (!integrationId) {
    throw new Error('No integration ID in session. Please try connecting Spotify again.')
  }
  const { useMediaPlayersStore } = await import('@/media/useMediaPlayersStore')
  await useMediaPlayersStore().completeSpotifyAuth(integrationId, code)
  expectMusicAccount(null)
}

/** The tokens in the address, or those that the desktop shell is handed by the system. */
export async function receivedTokens(query: URLSearchParams): Promise<Tokens | null> {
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
    // The parser's own words would quote the link, and with it the tokens.
    console.error('[OAuth] Failed to parse callback URL')
    return null
  }
}
