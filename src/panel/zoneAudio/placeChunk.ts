export const SAMPLE_RATE = 48_000

const LATEST = 0.1 * SAMPLE_RATE
const EARLIEST = 10 * SAMPLE_RATE
/** What is further off the chunks before it belongs to another song, or another part of it. */
const SAME_STREAM = 0.5 * SAMPLE_RATE
/** So far apart, two rooms are heard as one. */
const IN_STEP = 0.002 * SAMPLE_RATE
/** So far apart, one is heard as the echo of the other. */
const ECHO = 0.02 * SAMPLE_RATE
/** Nobody hears music that runs faster or slower by so little. */
const BEND = 1 / 200

/** All in frames of the audio graph's clock. */
export interface Schedule {
  /** What is heard at this moment. */
  now: number
  /** The first frame that can still be given to the graph. */
  soonest: number
  /** Where the chunk before ends, if there is one. */
  end?: number
}

export interface Place {
  start: number
  /** So many frames of the chunk are left out: they should have been heard already. */
  skip: number
  /** For how long the rest plays: a little more or less than it has, to get back into step. */
  length: number
  /** It follows the chunk before without a gap. */
  joins: boolean
}

/** When a chunk of so many frames is played that is due at a certain one; null when it never is. */
export function placeChunk(
  due: number,
  frames: number,
  { now, soonest, end = -Infinity }: Schedule,
): Place | null {
  // Written so that a chunk without a time is dropped, too.
  if (!(due >= now - LATEST && due <= now + EARLIEST)) return null
  const joins = end >= soonest && Math.abs(due - end) < SAME_STREAM
  const start = joins ? end : Math.max(due, soonest)
  const late = start - due
  const skip = joins && late < ECHO ? 0 : late
  if (skip >= frames) return null
  const most = Math.floor(frames * BEND)
  const bend = skip || Math.abs(late) < IN_STEP ? 0 : Math.max(-most, Math.min(most, late))
  return { start, skip, length: frames - skip - bend, joins }
}
