import { useEventListener } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { expectMusicAccount, type MusicReport } from '@/core/oauthCallback'
import { useMediaPlayersStore } from '../../useMediaPlayersStore'

/**
 * Links an account of the music service. The user gives permission in a popup window, which then
 * sends a message to this window: the account is linked, or was refused.
 */
export function useSpotifyLink(integrationId: string, onLinked: () => void, onRefused: () => void) {
  let popupWindow: Window | null = null

  async function connect() {
    // Store the integration's id before the window opens. The window gets a copy of this tab's
    // session storage, and needs the id to finish.
    expectMusicAccount(integrationId)
    // Open the window at once, without an address: Safari blocks a window that opens only after the
    // hub's response. With `noopener=no`, the window gets `window.opener`, to which it reports the
    // result.
    const popup = window.open('', 'spotify_auth', 'width=500,height=700,noopener=no')
    popupWindow = popup
    try {
      if (!popup) throw new Error('The browser blocked the window. Allow it, and try again.')
      const address = await useMediaPlayersStore().getSpotifyAuthUrl(integrationId)
      if (!/^https?:\/\//i.test(address)) throw new Error('The hub sent no valid web address')
      popup.location.href = address
    } catch (error) {
      popup?.close()
      expectMusicAccount(null)
      throw error
    }
  }

  useEventListener(window, 'message', ({ origin, source, data }: MessageEvent) => {
    if (!popupWindow || source !== popupWindow || origin !== window.location.origin) return
    const handlers = { spotify_auth_complete: onLinked, spotify_auth_refused: onRefused }
    const handler = handlers[(data as { type?: MusicReport } | null)?.type as MusicReport]
    if (!handler) return
    popupWindow = null
    expectMusicAccount(null)
    handler()
  })
  // Forget the integration's id in this tab. A popup that is still open has its own copy of the
  // session storage, so it can still finish.
  onScopeDispose(() => expectMusicAccount(null))

  return { connect }
}
