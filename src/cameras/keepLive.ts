import { useIntervalFn } from '@vueuse/core'
import { watch, type Ref } from 'vue'

/** Long enough for a camera that seldom sends a whole picture. */
const RETRY_MS = 20_000

interface Player {
  isLive: boolean
  isStill: boolean
  reconnect: () => void
}

/** For pictures that hang on a wall: nobody stands by there to fetch a lost one back. */
export function keepLive(player: Readonly<Ref<Player | null>>) {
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
    () => player.value?.isStill,
    (isStill) => isStill && player.value?.reconnect(),
  )
}
