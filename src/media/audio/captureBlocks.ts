import { floatTo16BitPcm, openPcmMicrophone, type PcmMicrophone } from './microphone'

export interface BlockCapture {
  /**
   * Rejects if the microphone can't be opened. Resolves with null if `close` was called before the
   * microphone was open.
   */
  opened: Promise<PcmMicrophone | null>
  /**
   * Closes the microphone. It can be called at any time, even while the browser is still asking the
   * user for permission.
   */
  close: () => Promise<void>
}

/**
 * Records from the microphone, and passes the sound on in blocks of 16-bit samples, the format that
 * the hub expects.
 */
export function captureBlocks(
  onBlock: (block: ArrayBuffer) => void,
  /** Called if the microphone was unplugged, or another program took it. */
  onLost?: () => void,
): BlockCapture {
  let closed = false
  let microphone: PcmMicrophone | undefined

  async function close() {
    closed = true
    await microphone?.close()
    microphone = undefined
  }

  async function open() {
    const openedMicrophone = await openPcmMicrophone((samples) => {
      if (!closed) onBlock(floatTo16BitPcm(samples).buffer)
    })
    microphone = openedMicrophone
    if (closed) {
      await close()
      return null
    }
    for (const track of openedMicrophone.stream.getTracks()) {
      track.onended = () => void close().then(onLost)
    }
    return openedMicrophone
  }

  return { opened: open(), close }
}
