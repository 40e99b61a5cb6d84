import { useIntervalFn } from '@vueuse/core'
import { watch, type Ref } from 'vue'

/**
 * The time between two attempts to reconnect. Each attempt closes the connection before it. With a
 * shorter time, that could happen before the first picture arrives, because some cameras rarely
 * send a keyframe.
 */
const RETRY_MS = 20_000

interface Player {
  isLive: boolean
  isFrozen: boolean
  reconnect: () => void
}

/**
 * Reconnects a live stream until its picture is back. Use it where nobody is there to press a
 * button, such as on a wall panel.
 */
export function autoReconnect(player: Readonly<Ref<Player | null>>) {
  const { pause, resume } = useIntervalFn(
    () => document.visibilityState === 'visible' && player.value?.reconnect(),
    RETRY_MS,
    { immediate: false },
  )
  watch(
    () => player.value?.isLive,
    (isLive) => (isLive === false ? resume() : pause()),
  )
  watch(
    () => player.value?.isFrozen,
    (isStill) => isStill && player.value?.reconnect(),
  )
}
