/*
 * Generates sounds: short pieces of music, and the wordless tones that replace the assistant's
 * speech.
 */

const SAMPLE_RATE = 16_000
const A4 = 440

export interface Note {
  /** Seconds from the beginning. */
  at: number
  /** Half tones above or below concert pitch (A4). */
  pitch: number
  /** Seconds until the note has faded away. */
  length: number
  loudness: number
}

/** Returns the notes as a WAV file: mono, 16 bit. */
export function toWav(notes: Note[]): Buffer {
  const seconds = Math.max(...notes.map(({ at, length }) => at + length))
  const sound = new Float32Array(Math.ceil(seconds * SAMPLE_RATE))
  for (const { at, pitch, length, loudness } of notes) {
    const frequency = A4 * 2 ** (pitch / 12)
    const start = Math.round(at * SAMPLE_RATE)
    const count = Math.floor(length * SAMPLE_RATE)
    for (let index = 0; index < count && start + index < sound.length; index++) {
      const phase = (2 * Math.PI * frequency * index) / SAMPLE_RATE
      const envelope = Math.min(1, index / 160) * (1 - index / count) ** 2
      sound[start + index]! +=
        loudness *
        envelope *
        (Math.sin(phase) + 0.3 * Math.sin(2 * phase) + 0.1 * Math.sin(3 * phase))
    }
  }

  const file = Buffer.alloc(44 + sound.length * 2)
  file.write('RIFF\0\0\0\0WAVEfmt ', 'latin1')
  file.writeUInt32LE(file.length - 8, 4)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(SAMPLE_RATE, 24)
  file.writeUInt32LE(SAMPLE_RATE * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36, 'latin1')
  file.writeUInt32LE(sound.length * 2, 40)
  sound.forEach((sample, index) => {
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 32_767), 44 + index * 2)
  })
  return file
}

/** Samples per second on wall panels, which is three times the rate of the files. */
export const PANEL_RATE = 3 * SAMPLE_RATE

/**
 * Converts a part of a WAV file for wall panels, which need stereo and three times the sample rate.
 * `from` and `count` are in frames of the result. Returns fewer frames at the end of the file.
 */
export function panelFrames(file: Buffer, from: number, count: number): Buffer {
  const sampleAt = (sampleIndex: number) =>
    file.readInt16LE(Math.min(44 + 2 * sampleIndex, file.length - 2))
  const total = 3 * ((file.length - 44) / 2)
  const frames = Math.max(0, Math.min(count, total - from))
  const output = Buffer.alloc(frames * 4)
  for (let index = 0; index < frames; index++) {
    const [place, third] = [Math.floor((from + index) / 3), (from + index) % 3]
    const sample = (sampleAt(place) * (3 - third) + sampleAt(place + 1) * third) / 3
    output.writeInt16LE(Math.trunc(sample), index * 4)
    output.writeInt16LE(Math.trunc(sample), index * 4 + 2)
  }
  return output
}

export interface Tune {
  /** The key note, in half tones from concert pitch (A4). */
  key: number
  minor: boolean
  /** Duration of a beat, in seconds. */
  beat: number
  /** Indexes of a chord's notes, in the order in which they are played. */
  figure: number[]
}

const PROGRESSIONS = { major: [0, 9, 5, 7], minor: [0, 8, 3, 10] }

/** Returns about half a minute of broken chords. */
export function toNotes({ key, minor, beat, figure }: Tune): Note[] {
  const roots = minor ? PROGRESSIONS.minor : PROGRESSIONS.major
  const bar = figure.length * beat
  const bars = Math.round(32 / bar)
  return Array.from({ length: bars }, (_, index) => {
    const root = roots[index % roots.length]!
    // Only one of the four chords is a minor chord: the first one in a minor key, the second one in
    // a major key.
    const isMinor = minor ? root === 0 : root === 9
    const chord = [0, isMinor ? 3 : 4, 7, 12]
    const at = index * bar
    const melody = figure.map((step, noteIndex) => ({
      at: at + noteIndex * beat,
      pitch: key + root + chord[step]!,
      length: beat * 3,
      loudness: noteIndex === 0 ? 0.2 : 0.14,
    }))
    return [{ at, pitch: key + root - 24, length: bar, loudness: 0.22 }, ...melody]
  }).flat()
}

/** Returns tones that imitate speech: one for each syllable, the last one lower. */
export function speechSounds(text: string): Note[] {
  const syllables = text.match(/[aeiouy]+/gi) ?? ['']
  return syllables.slice(0, 40).map((syllable, index, all) => ({
    at: index * 0.17,
    pitch: -14 + (syllable.charCodeAt(0) % 5) - (index === all.length - 1 ? 4 : 0),
    length: 0.22,
    loudness: 0.25,
  }))
}

/** Returns how loud 16-bit samples are, from 0 to 1 (their root mean square). */
export function loudness(frame: Buffer): number {
  let sum = 0
  for (let at = 0; at + 1 < frame.length; at += 2) sum += (frame.readInt16LE(at) / 32_768) ** 2
  return Math.sqrt(sum / (frame.length / 2 || 1))
}
