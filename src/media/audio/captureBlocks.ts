import { floatTo16BitPcm, openPcmMicrophone, type PcmMicrophone } from './microphone'

export interface BlockCapture {
  /** Fails when the microphone can't be had. Null: it was closed before it was open. */
  opened: Promise<PcmMicrophone | null>
  /** Lets go of the microphone; at any time, also while the browser still asks the person. */
  close: () => Promise<void>
}

/** Hands on what the microphone hears: 16-bit samples, in blocks as the hub takes them. */
export function captureBlocks(
  onBlock: (block: ArrayBuffer) => void,
  /** The microphone was unplugged, or another program took it. */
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
    const opening = await openPcmMicrophone((samples) => {
      if (!closed) onBlock(floatTo16BitPcm(samples).buffer)
    })
    microphone = opening
    if (closed) {
      await close()
      return null
    }
    for (const track of opening.stream.getTracks()) {
      track.onended = () => void close().then(onLost)
    }
    return opening
  }

  return { opened: open(), close }
}
