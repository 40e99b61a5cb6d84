import { readonly, ref } from 'vue'
import { emitOrThrow } from '@/core/emitOrThrow'
import { useSocketStore } from '@/core/useSocketStore'
import { captureBlocks, type BlockCapture } from '@/media/audio/captureBlocks'
import { startTalk } from '../talks'

export type AnnounceTargets = 'all' | 'panels' | 'apps'

/** True while this device broadcasts a live announcement. A device can only make one at a time. */
const live = ref(false)
let capture: BlockCapture | undefined
let endTalk = () => {}

export const isLive = readonly(live)

/**
 * Broadcasts this device's microphone to the household until `stopLiveAnnouncement`. The broadcast
 * also ends when a call begins on this device, because the call isn't meant for the whole house. If
 * the hub is out of reach or the microphone is unplugged, the broadcast ends and `onLost` is
 * called.
 */
export async function startLiveAnnouncement(
  targets: AnnounceTargets = 'all',
  onLost?: () => void,
): Promise<void> {
  if (capture) return
  function onConnectionLost() {
    stopLiveAnnouncement()
    onLost?.()
  }
  const newCapture = captureBlocks((block) => {
    if (live.value && !useSocketStore().emit('announce:broadcast:chunk', block)) onConnectionLost()
  }, onConnectionLost)
  capture = newCapture
  endTalk = startTalk(stopLiveAnnouncement)
  try {
    // Don't start if the user has closed the dialog while the microphone was being opened.
    if (!(await newCapture.opened)) return
    emitOrThrow('announce:broadcast:start', { targets })
    live.value = true
  } catch (error) {
    if (capture === newCapture) stopLiveAnnouncement()
    throw error
  }
}

export function stopLiveAnnouncement(): void {
  endTalk()
  void capture?.close()
  capture = undefined
  if (!live.value) return
  live.value = false
  useSocketStore().emit('announce:broadcast:stop')
}
