import { keptAudioContext } from './context'

/* A live announcement: mono 16-bit samples, played back to back as they arrive. */

const SAMPLE_RATE = 16_000
const START_LEAD = 0.1
/** How soon a late chunk plays: it is heard rather than dropped. */
const LATE_MARGIN = 0.01

const audioContext = keptAudioContext({ sampleRate: SAMPLE_RATE })
/** When the next chunk begins, on the context's clock; undefined while there is no broadcast. */
let nextStart: number | undefined

export function startBroadcastPlayback(): void {
  try {
    const context = audioContext()
    nextStart = context.currentTime + START_LEAD
  } catch {
    // A device without sound output has nothing to get ready.
  }
}

export function playBroadcastChunk(chunk: ArrayBuffer): void {
  if (nextStart === undefined) return
  try {
    const context = audioContext()
    // Before the page's first touch its clock stands still: all would be heard then, hours later.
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
    // A damaged chunk is a short gap.
  }
}

/** What has been scheduled plays out. */
export function stopBroadcastPlayback(): void {
  nextStart = undefined
}
