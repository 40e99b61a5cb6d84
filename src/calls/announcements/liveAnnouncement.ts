import { readonly, ref } from 'vue'
import { sendNow } from '@/core/sendNow'
import { useSocketStore } from '@/core/useSocketStore'
import { captureBlocks, type BlockCapture } from '@/media/audio/captureBlocks'
import { takeFloor } from '../floor'

export type AnnounceTargets = 'all' | 'panels' | 'apps'

/** True while this device broadcasts a live announcement. It can only make one at a time. */
const live = ref(false)
let capture: BlockCapture | undefined
let leaveFloor = () => {}

export const isLive = readonly(live)

/**
 * Broadcasts this device's microphone to the household until `stopLiveAnnouncement`. The broadcast
 * also ends when a call begins on this device, because the call isn't meant for the whole house. If
 * the connection to the hub or the microphone is lost, it ends, too, and `onLost` is called.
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
    // Don't start if the user has closed the dialog while the microphone was being opened.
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
