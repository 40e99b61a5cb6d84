import { onScopeDispose, watch } from 'vue'
import { isTalking } from '@/calls/talks'
import { hubFileUrl } from '@/core/hubFileUrl'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { unlockByTouch } from '@/media/audio/safari'
import { onPanelCommand } from '../commands'
import { useThisPanelStore } from '../useThisPanelStore'

interface MediaPlayback {
  state: 'playing' | 'paused' | 'idle'
  url?: string
  title?: string
  artist?: string
  artUrl?: string
}

/**
 * Plays media on this panel when the hub sends a command, and reports the playback's state to the
 * hub.
 */
export function useMediaCommands() {
  const thisPanel = useThisPanelStore()
  // Add the player to the document. Before the app reloads itself for an update, it searches the
  // document for media that are playing.
  const player = document.body.appendChild(new Audio())
  unlockByTouch(() => player.paused && !player.currentTime && player.load())
  let playback: MediaPlayback = { state: 'idle' }

  function report(state: MediaPlayback['state']) {
    playback = { ...playback, state }
    const { panelId } = useTouchPanelStore()
    if (panelId) useSocketStore().emit('touch:media:state', { panelId, ...playback })
  }

  const play = () =>
    player.play().catch((error: Error) => {
      // An `AbortError` means that the playback was paused, stopped or replaced before it began.
      // The state is then reported by `onpause`, by `stop` or by the new playback.
      if (error.name !== 'AbortError') report('idle')
    })

  onPanelCommand('media:play', ({ url, title, artist, artUrl }) => {
    const address = hubFileUrl(url)
    if (!address) return
    playback = { state: 'idle', url, title, artist, artUrl }
    player.src = address.href
    void play()
  })
  onPanelCommand('media:pause', () => player.pause())
  onPanelCommand('media:resume', () => {
    if (playback.url) void play()
  })
  onPanelCommand('media:stop', stop)

  function stop() {
    player.pause()
    player.removeAttribute('src')
    // Only `load` closes the connection. Without it, a radio station would go on sending.
    player.load()
    if (playback.url) report('idle')
    playback = { state: 'idle' }
  }

  player.onplaying = () => report('playing')
  player.onpause = () => playback.url && !player.ended && report('paused')
  player.onended = stop
  player.onerror = () => playback.url && stop()

  watch(
    () => [thisPanel.volume, thisPanel.muted || isTalking.value] as const,
    ([volume, muted]) => {
      player.volume = volume / 100
      player.muted = muted
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    stop()
    player.remove()
  })
}
