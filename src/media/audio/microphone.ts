import { openAudioContext } from './context'
import { beginAudioUse } from './safari'

/* The microphone as the hub wants to hear it: mono, 16 kHz, in blocks of 4096 samples. */

const SAMPLE_RATE = 16_000
const BLOCK = 4096

export interface PcmMicrophone {
  context: AudioContext
  stream: MediaStream
  close: () => Promise<void>
}

/** What every use of the microphone for speech asks of it. */
export const speechConstraints = (sampleRate = SAMPLE_RATE, channelCount = 1) => ({
  audio: {
    channelCount,
    sampleRate,
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
  },
})

const endUse = new WeakMap<MediaStream, () => void>()

/** Pages that come over plain HTTP have no microphone at all. */
export async function openMicrophone(
  constraints: MediaStreamConstraints = speechConstraints(),
): Promise<MediaStream> {
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices) throw new Error('Microphone access needs a secure connection to the hub')
  const end = beginAudioUse('microphone')
  try {
    const stream = await devices.getUserMedia(constraints)
    endUse.set(stream, end)
    return stream
  } catch (error) {
    end()
    throw error
  }
}

export function closeMicrophone(stream: MediaStream | undefined) {
  if (!stream) return
  stream.getTracks().forEach((track) => track.stop())
  endUse.get(stream)?.()
}

export const isMicrophoneRefused = (error: unknown): boolean =>
  ['NotAllowedError', 'PermissionDeniedError'].includes((error as Error).name)

/** For people: why the microphone, or what else was asked for, could not be opened. */
export function whyNoMicrophone(error: unknown, wanted = 'microphone'): string {
  if (isMicrophoneRefused(error)) {
    return 'Microphone permission denied. Please allow microphone access in app settings.'
  }
  return error instanceof DOMException ? `Could not access ${wanted}.` : (error as Error).message
}

export async function openPcmMicrophone(
  hear: (samples: Float32Array) => void,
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
    processor = context.createScriptProcessor(BLOCK, 1, 1)
    processor.onaudioprocess = ({ inputBuffer }) => hear(inputBuffer.getChannelData(0))
    source.connect(processor)
    // The processor writes nothing there, but without a way out it isn't asked to work.
    processor.connect(context.destination)
  } catch (error) {
    // Not every browser converts a microphone's rate.
    await close()
    throw error
  }
  return { context, stream, close }
}

export function floatTo16BitPcm(samples: Float32Array): Int16Array<ArrayBuffer> {
  return Int16Array.from(samples, (sample) => {
    const kept = Math.max(-1, Math.min(1, sample))
    return Math.trunc(kept * (kept < 0 ? 32_768 : 32_767))
  })
}
