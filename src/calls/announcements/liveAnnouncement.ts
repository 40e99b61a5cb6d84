import { readonly, ref } from 'vue'
import { sendNow } from '@/core/sendNow'
import { useSocketStore } from '@/core/useSocketStore'
import { captureBlocks, type BlockCapture } from '@/media/audio/captureBlocks'
import { takeFloor } from '../floor'

export type AnnounceTargets = 'all' | 'panels' | 'apps'

/** The one live announcement that this device can make at a time. */
const live = ref(false)
let capture: BlockCapture | undefined
let leaveFloor = () => {}

export const isLive = readonly(live)

/**
 * Lets the household hear this microphone until `stopLiveAnnouncement`, or until somebody talks
 * through this device: that isn't for the whole house. Also ends when the hub or the microphone is
 * out of reach: `onLost` then hears of it.
 */
export async function startLiveAnnouncement(
  targets: AnnounceTargets = 'all',
  onLost?: () => void,
): Promise<void> {
  if (capture) return
  function lose() {
    stopLiveAnnouncement()
    onLost?.()
  }
  const mine = captureBlocks((block) => {
    if (live.value && !useSocketStore().emit('announce:broadcast:chunk', block)) lose()
  }, lose)
  capture = mine
  leaveFloor = takeFloor(stopLiveAnnouncement)
  try {
    // Whoever left meanwhile doesn't want to be heard.
    if (!(await mine.opened)) return
    sendNow('announce:broadcast:start', { targets })
    live.value = true
  } catch (error) {
    if (capture === mine) stopLiveAnnouncement()
    throw error
  }
}

export function stopLiveAnnouncement(): void {
  leaveFloor()
  void capture?.close()
  capture = undefined
  if (!live.value) return
  live.value = false
  useSocketStore().emit('announce:broadcast:stop')
}
