import { isCloudMode } from '@/core/runtimeConfig'
import { useToast } from '@/shell/useToast'
import { useToastOnError } from '@/shell/useToastOnError'
import { libraryStreamUrl } from '../libraryFiles'
import { useBrowserPlayer } from '../player/useBrowserPlayer'
import type { MediaLibraryItem, MediaPlayer } from '../types'
import { useMediaPlayersStore } from '../useMediaPlayersStore'

/**
 * Functions that play an item of the hub's library: `playHere` on this device, `cast` on a player
 * in the home.
 */
export function useLibraryPlayback() {
  const { playInBrowser } = useBrowserPlayer()
  const toast = useToast()
  const { toastOnError } = useToastOnError()

  async function playHere(item: MediaLibraryItem) {
    // Away from home, all requests go through the cloud relay, which can't carry streams.
    if (isCloudMode()) toast.warning('This device can only play the library while it is at home')
    else await playInBrowser(item)
  }

  /** Plays an item on the first connected player, or on this device if none is connected. */
  async function cast(item: MediaLibraryItem, players: readonly MediaPlayer[]) {
    const player = players.find(({ connected }) => connected)
    if (!player) return playHere(item)
    // Away from home, the stream's address points to the cloud service, which doesn't have the
    // file.
    if (isCloudMode()) return void toast.warning('Casting only works while you are at home')
    const { id, title, mimeType: contentType } = item
    const command = { command: 'cast' as const, uri: libraryStreamUrl(id), contentType, title }
    await toastOnError(useMediaPlayersStore().sendCommand(player.id, command))
  }

  return { playHere, cast }
}
