import { useEventListener } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { expectMusicAccount, type MusicReport } from '@/core/oauthCallback'
import { useMediaPlayersStore } from '../../useMediaPlayersStore'

/**
 * Links an account of the music service. People allow it in a window of its own, which reports back
 * here when the hub has got its permission, or won't get it.
 */
export function useSpotifyLink(integrationId: string, linked: () => void, refused: () => void) {
  let opened: Window | null = null

  async function connect() {
    const address = await useMediaPlayersStore().getSpotifyAuthUrl(integrationId)
    if (!/^https?:\/\//i.test(address)) throw new Error('The hub did not name a web page')
    expectMusicAccount(integrationId)
    // With an opener: otherwise the window could not report back.
    opened = window.open(address, 'spotify_auth', 'width=500,height=700,noopener=no')
    if (!opened) throw new Error('The browser blocked the window. Allow it, and try again.')
  }

  useEventListener(window, 'message', ({ origin, source, data }: MessageEvent) => {
    if (!opened || source !== opened || origin !== window.location.origin) return
    const reports = { spotify_auth_complete: linked, spotify_auth_refused: refused }
    const report = reports[(data as { type?: MusicReport } | null)?.type as MusicReport]
    if (!report) return
    opened = null
    expectMusicAccount(null)
    report()
  })
  // The window has a copy of its own.
  onScopeDispose(() => expectMusicAccount(null))

  return { connect }
}
