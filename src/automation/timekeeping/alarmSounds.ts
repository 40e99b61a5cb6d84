/*
 * The sounds are synthesized from tones and not loaded from files, so an alarm also rings without a
 * network.
 */

export const alarmSounds = [
  { id: 'classic-alarm', label: 'Classic Alarm', description: 'Traditional alarm beeping' },
  { id: 'gentle-chime', label: 'Gentle Chime', description: 'Soft bell chimes' },
  { id: 'digital-beep', label: 'Digital Beep', description: 'Modern digital tone' },
  { id: 'bell', label: 'Bell', description: 'Single resonant bell' },
  { id: 'marimba', label: 'Marimba', description: 'Xylophone-style tones' },
  { id: 'pulse', label: 'Pulse', description: 'Electronic pulse beat' },
]

export interface Tone {
  wave: 'square' | 'sine' | 'sawtooth'
  frequency: number
  /** Seconds from the start of the round. */
  at: number
  length: number
  gain: number
}

/** One round of a sound; the next begins after `length` seconds. */
interface Pattern {
  tones: Tone[]
  length: number
}

/** Returns one tone for each frequency. The tones begin `step` seconds apart. */
const toneSequence = (
  frequencies: number[],
  step: number,
  tone: Omit<Tone, 'frequency' | 'at'>,
): Tone[] => frequencies.map((frequency, index) => ({ ...tone, frequency, at: index * step }))

const patterns: Record<string, Pattern> = {
  'classic-alarm': {
    tones: toneSequence([880, 880, 880], 0.3, { wave: 'square', length: 0.2, gain: 0.4 }),
    length: 1.5,
  },
  'gentle-chime': {
    tones: toneSequence([523, 659, 784, 1047], 0.3, { wave: 'sine', length: 0.5, gain: 0.35 }),
    length: 2.2,
  },
  'digital-beep': {
    tones: toneSequence([1000, 1200], 0.2, { wave: 'square', length: 0.15, gain: 0.3 }),
    length: 1,
  },
  bell: {
    tones: [
      { wave: 'sine', frequency: 880, at: 0, length: 1.5, gain: 0.5 },
      { wave: 'sine', frequency: 1760, at: 0, length: 0.8, gain: 0.2 },
      { wave: 'sine', frequency: 2640, at: 0, length: 0.4, gain: 0.1 },
    ],
    length: 2.5,
  },
  marimba: {
    tones: toneSequence([523, 659, 784, 523], 0.25, { wave: 'sine', length: 0.3, gain: 0.5 }),
    length: 1.8,
  },
  pulse: {
    tones: toneSequence([440, 440, 440, 440], 0.25, { wave: 'sawtooth', length: 0.15, gain: 0.3 }),
    length: 1.5,
  },
}
const plainBeep: Pattern = {
  tones: [{ wave: 'square', frequency: 880, at: 0, length: 0.2, gain: 0.4 }],
  length: 1,
}

/** Returns the tones of a sound, or a plain beep if the sound is unknown. */
export const patternOf = (soundId: string): Pattern =>
  Object.hasOwn(patterns, soundId) ? patterns[soundId]! : plainBeep
