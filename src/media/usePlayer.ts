import { useIntervalFn } from '@vueuse/core'
import { computed, onMounted } from 'vue'
import { useSetpoint } from '@/devices/model/useSetpoint'
import { hubPictureUrl } from '@/shell/pictures'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { PlayerCommand } from './types'
import { useMediaPlayersStore } from './useMediaPlayersStore'

const POLL_MS = 5000
const VOLUME_DEBOUNCE_MS = 300

/**
 * The state and commands of one player, for a component that shows it. The state is polled while
 * the component is mounted.
 */
export function usePlayer(playerId: () => string | null | undefined) {
  const store = useMediaPlayersStore()
  const player = computed(() => store.getPlayer(playerId() ?? ''))
  const state = computed(() => store.playbackStates.get(playerId() ?? ''))

  const picture = computed(() => hubPictureUrl(state.value?.thumbnailUrl))
  /** The position in percent, or null if the item has no length, such as a radio station. */
  const progress = computed(() => {
    const { position, duration } = state.value ?? {}
    return duration && duration > 0 ? Math.min(100, ((position ?? 0) / duration) * 100) : null
  })

  function loadState() {
    const id = playerId()
    if (id && !document.hidden) void store.fetchPlaybackState(id)
  }
  onMounted(async () => {
    await store.initialize()
    loadState()
  })
  useIntervalFn(loadState, POLL_MS)

  /**
   * Sends a command. Returns false after a failure, which is shown in a toast. The effect of the
   * command arrives later, as a new `state`.
   */
  async function send(command: PlayerCommand): Promise<boolean> {
    const id = playerId()
    if (!id) return false
    try {
      await store.sendCommand(id, command)
      return true
    } catch (error) {
      console.error('[MediaPlayer] Command failed:', error)
      useToast().error(`The player isn't responding: ${reasonOf(error)}`)
      return false
    }
  }

  const volume = useSetpoint({
    reading: () => state.value?.volume ?? 50,
    send: (value) => send({ command: 'set_volume', value: Math.round(value) }),
    debounceMs: VOLUME_DEBOUNCE_MS,
  })

  return { player, state, picture, progress, volume, send }
}
