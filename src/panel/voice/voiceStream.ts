import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { captureBlocks, type BlockCapture } from '@/media/audio/captureBlocks'

/** The panel's microphone while the assistant is listening. */
let capture: BlockCapture | undefined

/**
 * Streams the microphone to the assistant. Returns null if `stopPanelVoiceStream` was called before
 * the microphone was open.
 */
export async function startPanelVoiceStream(onLost?: () => void) {
  const currentCapture = (capture ??= captureBlocks(sendBlock, onLost))
  try {
    return await currentCapture.opened
  } catch (error) {
    if (capture === currentCapture) capture = undefined
    throw error
  }
}

export async function stopPanelVoiceStream() {
  const openCapture = capture
  capture = undefined
  await openCapture?.close()
}

/**
 * Sends a piece of sound. Without a connection it is dropped, because it would be useless later.
 */
function sendBlock(data: ArrayBuffer) {
  const { panelId } = useTouchPanelStore()
  if (panelId) useSocketStore().emit('touch:audio:stream', { panelId, data })
}
