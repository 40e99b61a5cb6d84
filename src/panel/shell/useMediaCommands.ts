import { onScopeDispose, watch } from 'vue'
import { isTalking } from '@/calls/floor'
import { hubAddress } from '@/core/hubAddress'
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

/** The hub may play something on this panel, and wants to know how it goes. */
export function useMediaCommands() {
  const self = useThisPanelStore()
  // On the page, where whatever would break it off finds it.
  const sound = document.body.appendChild(new Audio())
  unlockByTouch(() => sound.paused && !sound.currentTime && sound.load())
  let playback: MediaPlayback = { state: 'idle' }

  function report(state: MediaPlayback['state']) {
    playback = { ...playback, state }
    const { panelId } = useTouchPanelStore()
    if (panelId) useSocketStore().emit('touch:media:state', { panelId, ...playback })
  }

  const play = () =>
    sound.play().catch((error: Error) => {
      // A pause, or the next song, came before the first note: that is told by itself.
      if (error.name !== 'AbortError') report('idle')
    })

  onPanelCommand('media:play', ({ url, title, artist, artUrl }) => {
    const address = hubAddress(url)
    if (!address) return
    playback = { state: 'idle', url, title, artist, artUrl }
    sound.src = address.href
    void play()
  })
  onPanelCommand('media:pause', () => sound.pause())
  onPanelCommand('media:resume', () => {
    if (playback.url) void play()
  })
  onPanelCommand('media:stop', stop)

  function stop() {
    sound.pause()
    sound.removeAttribute('src')
    // Only this lets go of the connection: a radio station would go on sending.
    sound.load()
    if (playback.url) report('idle')
    playback = { state: 'idle' }
  }

  sound.onplaying = () => report('playing')
  sound.onpause = () => playback.url && !sound.ended && report('paused')
  sound.onended = stop
  sound.onerror = () => playback.url && stop()

  watch(
    () => [self.volume, self.muted || isTalking.value] as const,
    ([volume, muted]) => {
      sound.volume = volume / 100
      sound.muted = muted
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    stop()
    sound.remove()
  })
}
