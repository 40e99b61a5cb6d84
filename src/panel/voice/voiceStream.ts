import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { captureBlocks, type BlockCapture } from '@/media/audio/captureBlocks'

/** The one microphone that this panel has open for the assistant. */
let capture: BlockCapture | undefined

/** Lets the assistant hear this panel. Null: it was stopped before the microphone was open. */
export async function startPanelVoiceStream(onLost?: () => void) {
  const mine = (capture ??= captureBlocks(send, onLost))
  try {
    return await mine.opened
  } catch (error) {
    if (capture === mine) capture = undefined
    throw error
  }
}

export async function stopPanelVoiceStream() {
  const open = capture
  capture = undefined
  await open?.close()
}

/** What can't be sent now is of no use later. */
function send(data: ArrayBuffer) {
  const { panelId } = useTouchPanelStore()
  if (panelId) useSocketStore().emit('touch:audio:stream', { panelId, data })
}
