import { computed, shallowReactive } from 'vue'
import { lazyAudioContext } from './context'

/*
 * The ring of an incoming call, and the ringback tone that a caller hears until the call is
 * answered.
 */

const RING_NOTES = [523.25, 659.25, 783.99, 1046.5]
const RINGBACK_NOTES = [440, 480]

interface Tone {
  frequency: number
  /** Start in seconds, from the beginning of the round. */
  at: number
  length: number
  peak: number
  fadeOut: number
}

/** The tones of one round. The next round starts after `intervalMs` milliseconds. */
interface TonePattern {
  tones: Tone[]
  intervalMs: number
}

const ringPattern: TonePattern = {
  tones: [0, 1].flatMap((round) =>
    RING_NOTES.map((frequency, index) => ({
      frequency,
      at: round * 1.05 + index * 0.2,
      length: 0.15,
      peak: round === 0 ? 0.25 : 0.18,
      fadeOut: 0.02,
    })),
  ),
  intervalMs: 3850,
}
const ringbackPattern: TonePattern = {
  tones: RINGBACK_NOTES.map((frequency) => ({
    frequency,
    at: 0,
    length: 2,
    peak: 0.3,
    fadeOut: 0.01,
  })),
  intervalMs: 6000,
}

const audioContext = lazyAudioContext()
/** One entry for each call that is waiting to be answered, incoming or outgoing. */
const waitingCalls = shallowReactive<{ pattern: TonePattern }[]>([])
let playingTone: { pattern: TonePattern; timer: number; output: GainNode } | undefined

/** True while there is an incoming call: from the door, another room, or from outside. */
export const isRinging = computed(() => waitingCalls.some(({ pattern }) => pattern === ringPattern))

/**
 * Both functions start a tone for one call, and return a function that stops it. The tones of other
 * calls go on.
 */
export const startRingTone = () => startCallTone(ringPattern)
export const startRingbackTone = () => startCallTone(ringbackPattern)

function startCallTone(pattern: TonePattern): () => void {
  const call = { pattern }
  waitingCalls.push(call)
  updateTone()
  return () => {
    const index = waitingCalls.indexOf(call)
    if (index < 0) return
    waitingCalls.splice(index, 1)
    updateTone()
  }
}

/**
 * Makes sure that only one tone plays at a time. If there are incoming and outgoing calls, the ring
 * of the incoming call is played, not the ringback tone.
 */
function updateTone() {
  const pattern = isRinging.value ? ringPattern : waitingCalls[0]?.pattern
  if (playingTone?.pattern === pattern) return
  if (playingTone) {
    window.clearInterval(playingTone.timer)
    playingTone.output.disconnect()
    playingTone = undefined
  }
  if (pattern) playPattern(pattern)
}

function playPattern(pattern: TonePattern) {
  const { tones, intervalMs } = pattern
  try {
    const context = audioContext()
    const output = context.createGain()
    output.connect(context.destination)
    const playRound = () => tones.forEach((tone) => playTone(context, output, tone))
    playRound()
    const timer = window.setInterval(() => {
      // Until the user first touches the page, the context's time stands still. Rounds that are
      // scheduled during this time would all be played together at the first touch.
      if (context.state === 'running') playRound()
    }, intervalMs)
    playingTone = { pattern, timer, output }
  } catch {
    // Without sound output, the call is still shown on the screen.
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
