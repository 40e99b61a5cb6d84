import { lazyAudioContext } from './context'

/*
 * Plays a live announcement. It arrives in chunks of mono 16-bit samples, which are played without
 * a gap.
 */

const SAMPLE_RATE = 16_000
const START_DELAY = 0.1
/** A chunk that arrives too late isn't dropped, but starts this many seconds after its arrival. */
const LATE_MARGIN = 0.01

const audioContext = lazyAudioContext({ sampleRate: SAMPLE_RATE })
/**
 * The value of the context's `currentTime` at which the next chunk starts. Undefined if there is no
 * broadcast.
 */
let nextStart: number | undefined

export function startBroadcastPlayback(): void {
  try {
    const context = audioContext()
    nextStart = context.currentTime + START_DELAY
  } catch {
    // The device has no sound output.
  }
}

export function playBroadcastChunk(chunk: ArrayBuffer): void {
  if (nextStart === undefined) return
  try {
    const context = audioContext()
    // Until the user first touches the page, the context's time stands still. Chunks scheduled now
    // would all be played at that touch, perhaps hours later.
    if (context.state !== 'running') return
    const samples = Float32Array.from(new Int16Array(chunk), (sample) => sample / 32768)
    const buffer = context.createBuffer(1, samples.length, SAMPLE_RATE)
    buffer.copyToChannel(samples, 0)
    const source = context.createBufferSource()
    source.buffer = buffer
    source.connect(context.destination)
    const start = Math.max(nextStart, context.currentTime + LATE_MARGIN)
    source.start(start)
    nextStart = start + buffer.duration
  } catch {
    // Skip a damaged chunk: the user only hears a short gap.
  }
}

/** Ends the broadcast. Chunks that are already scheduled are still played. */
export function stopBroadcastPlayback(): void {
  nextStart = undefined
}
