import { readonly, ref } from 'vue'
import { latestWins } from '@/core/async'
import { useSocketStore } from '@/core/useSocketStore'
import { floatTo16BitPcm, openPcmMicrophone, type PcmMicrophone } from '@/media/audio/microphone'
import { sendNow } from '../sendNow'

export type AnnounceTargets = 'all' | 'panels' | 'apps'

/** The one live announcement that this device can make at a time. */
const live = ref(false)
const attempt = latestWins()
let microphone: PcmMicrophone | undefined

export const isLive = readonly(live)

/**
 * Lets the household hear this microphone until `stopLiveAnnouncement`, or until the hub is out of
 * reach: `onLost` then hears of it.
 */
export async function startLiveAnnouncement(
  targets: AnnounceTargets = 'all',
  onLost?: () => void,
): Promise<void> {
  if (live.value) return
  const isLatest = attempt()
  const opened = await openPcmMicrophone((samples) => {
    if (microphone !== opened) return
    const chunk = floatTo16BitPcm(samples).buffer
    if (useSocketStore().emit('announce:broadcast:chunk', chunk)) return
    stopLiveAnnouncement()
    onLost?.()
  })
  try {
    // Whoever left meanwhile doesn't want to be heard.
    if (!isLatest()) return void (await opened.close())
    sendNow('announce:broadcast:start', { targets })
  } catch (error) {
    await opened.close()
    throw error
  }
  microphone = opened
  live.value = true
}

export function stopLiveAnnouncement(): void {
  attempt.drop()
  if (!live.value) return
  live.value = false
  void microphone?.close()
  microphone = undefined
  useSocketStore().emit('announce:broadcast:stop')
}
