import { openAudioContext } from './context'
import { beginAudioUse } from './safari'

/*
 * Opens the microphone in the format that the hub expects: mono, 16 kHz, in blocks of 4096 samples.
 */

const SAMPLE_RATE = 16_000
const BLOCK_SIZE = 4096

export interface PcmMicrophone {
  context: AudioContext
  stream: MediaStream
  close: () => Promise<void>
}

/** The `getUserMedia` constraints for recording speech. */
export const speechConstraints = (sampleRate = SAMPLE_RATE, channelCount = 1) => ({
  audio: {
    channelCount,
    sampleRate,
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
  },
})

const endUseByStream = new WeakMap<MediaStream, () => void>()

/**
 * Opens the microphone. Throws on pages that were loaded over plain HTTP, because browsers only
 * allow recording in a secure context.
 */
export async function openMicrophone(
  constraints: MediaStreamConstraints = speechConstraints(),
): Promise<MediaStream> {
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices) throw new Error('Microphone access needs a secure connection to the hub')
  const endMicrophoneUse = beginAudioUse('microphone')
  try {
    const stream = await devices.getUserMedia(constraints)
    endUseByStream.set(stream, endMicrophoneUse)
    return stream
  } catch (error) {
    endMicrophoneUse()
    throw error
  }
}

export function closeMicrophone(stream: MediaStream | undefined) {
  if (!stream) return
  stream.getTracks().forEach((track) => track.stop())
  endUseByStream.get(stream)?.()
}

export const isMicrophoneRefused = (error: unknown): boolean =>
  ['NotAllowedError', 'PermissionDeniedError'].includes((error as Error).name)

/** Returns the text that tells the user why the microphone could not be opened. */
export function microphoneErrorText(error: unknown): string {
  if (isMicrophoneRefused(error)) {
    return 'Microphone permission denied. Please allow microphone access in app settings.'
  }
  return error instanceof DOMException ? 'Could not access microphone.' : (error as Error).message
}

export async function openPcmMicrophone(
  onSamples: (samples: Float32Array) => void,
): Promise<PcmMicrophone> {
  const stream = await openMicrophone()
  const context = openAudioContext({ sampleRate: SAMPLE_RATE })
  let processor: ScriptProcessorNode | undefined

  async function close() {
    if (processor) processor.onaudioprocess = null
    closeMicrophone(stream)
    await context.close().catch(() => {})
  }

  try {
    const source = context.createMediaStreamSource(stream)
    processor = context.createScriptProcessor(BLOCK_SIZE, 1, 1)
    processor.onaudioprocess = ({ inputBuffer }) => onSamples(inputBuffer.getChannelData(0))
    source.connect(processor)
    // Browsers only run a processor whose output is connected. Nothing is written to the output, so
    // the user doesn't hear their own voice.
    processor.connect(context.destination)
  } catch (error) {
    // Some browsers throw here, because they can't convert the microphone's sample rate. Close the
    // microphone, otherwise it would go on recording.
    await close()
    throw error
  }
  return { context, stream, close }
}

export function floatTo16BitPcm(samples: Float32Array): Int16Array<ArrayBuffer> {
  return Int16Array.from(samples, (sample) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    return Math.trunc(clamped * (clamped < 0 ? 32_768 : 32_767))
  })
}
