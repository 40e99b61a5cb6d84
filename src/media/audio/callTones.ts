import { keptAudioContext } from './context'

/* The ring of an incoming call, and what the caller hears meanwhile. */

const RING_NOTES = [523.25, 659.25, 783.99, 1046.5]
const RINGBACK_NOTES = [440, 480]

interface Tone {
  frequency: number
  /** Seconds on the context's clock. */
  at: number
  length: number
  peak: number
  fadeOut: number
}

/** One round of a tone, and after how many milliseconds the next one begins. */
interface Pattern {
  tones: Tone[]
  every: number
}

const ring: Pattern = {
  tones: [0, 1].flatMap((round) =>
    RING_NOTES.map((frequency, index) => ({
      frequency,
      at: round * 1.05 + index * 0.2,
      length: 0.15,
      peak: round === 0 ? 0.25 : 0.18,
      fadeOut: 0.02,
    })),
  ),
  every: 3850,
}
const ringback: Pattern = {
  tones: RINGBACK_NOTES.map((frequency) => ({
    frequency,
    at: 0,
    length: 2,
    peak: 0.3,
    fadeOut: 0.01,
  })),
  every: 6000,
}

const audioContext = keptAudioContext()
let running: { timer: number; output: GainNode } | undefined

export const startRingTone = () => startCallTone(ring)
export const startRingbackTone = () => startCallTone(ringback)

/** Harmless when none sounds. */
export function stopCallTone(): void {
  if (!running) return
  window.clearInterval(running.timer)
  running.output.disconnect()
  running = undefined
}

/** A tone that is already sounding goes on: a call has one at a time. */
function startCallTone({ tones, every }: Pattern) {
  if (running) return
  try {
    const context = audioContext()
    const output = context.createGain()
    output.connect(context.destination)
    const play = () => tones.forEach((tone) => playTone(context, output, tone))
    play()
    const timer = window.setInterval(() => {
      // Before the first touch the clock stands still: rounds would pile up and sound all at once.
      if (context.state === 'running') play()
    }, every)
    running = { timer, output }
  } catch {
    // Without sound there is still the picture of the call.
  }
}

function playTone(
  context: AudioContext,
  output: GainNode,
  { frequency, at, length, peak, fadeOut }: Tone,
) {
  const start = context.currentTime + at
  const end = start + length
  const envelope = context.createGain()
  envelope.connect(output)
  envelope.gain.setValueAtTime(0, start)
  envelope.gain.linearRampToValueAtTime(peak, start + 0.01)
  envelope.gain.setValueAtTime(peak, end - fadeOut)
  envelope.gain.linearRampToValueAtTime(0, end)
  const oscillator = context.createOscillator()
  oscillator.frequency.value = frequency
  oscillator.connect(envelope)
  oscillator.start(start)
  oscillator.stop(end)
}
