import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { computed, readonly, ref, watch, type Ref } from 'vue'

const CHECK_MS = 1000
const STILL_AFTER_MS = 5000

/**
 * Returns a ref that is true if a playing stream has brought no new frame for five seconds. The
 * last frame then stays on the screen and looks like a live picture. The ref doesn't change while
 * the page is hidden, and stays false if the browser doesn't count frames.
 */
export function useFrozenVideo(
  isPlaying: Ref<boolean>,
  countFrames: () => Promise<number | undefined>,
) {
  const isFrozen = ref(false)
  const visibility = useDocumentVisibility()
  const isWatched = computed(() => isPlaying.value && visibility.value === 'visible')
  let lastFrameCount: number | undefined
  /**
   * The number of checks in a row that found no new frame. If the time since the last frame was
   * measured instead, every video would count as frozen when the device wakes up from sleep.
   */
  let checksWithoutFrame = 0

  async function check() {
    const frames = await countFrames()
    if (!isWatched.value) return
    checksWithoutFrame =
      frames !== undefined && frames === lastFrameCount ? checksWithoutFrame + 1 : 0
    lastFrameCount = frames
    isFrozen.value = checksWithoutFrame * CHECK_MS >= STILL_AFTER_MS
  }

  const { pause, resume } = useIntervalFn(check, CHECK_MS, { immediate: false })
  watch(isWatched, (isOn) => {
    checksWithoutFrame = 0
    if (isOn) resume()
    else pause()
  })
  watch(isPlaying, () => (isFrozen.value = false))

  return readonly(isFrozen)
}
