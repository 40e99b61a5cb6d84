export const SAMPLE_RATE = 48_000

const MAX_LATE = 0.1 * SAMPLE_RATE
const MAX_EARLY = 10 * SAMPLE_RATE
/**
 * If a chunk's time differs by more than this from the end of the previous chunk, it belongs to
 * another song, or to another position in the song. It is then played at its own time, not directly
 * after the previous chunk.
 */
const MAX_GAP = 0.5 * SAMPLE_RATE
/**
 * A difference between two rooms that is smaller than this can't be heard, so it isn't corrected.
 */
const TOLERANCE = 0.002 * SAMPLE_RATE
/**
 * If this device is behind the other rooms by more than this, it sounds like an echo. The device
 * then skips a part of the music instead of catching up slowly.
 */
const ECHO_DELAY = 0.02 * SAMPLE_RATE
/**
 * The largest change of speed, as a share of the normal speed. Nobody hears such a small
 * difference.
 */
const MAX_SPEED_CHANGE = 1 / 200

/** Times on the clock of the `AudioContext`, counted in frames. */
export interface Schedule {
  /** The frame that is audible now. */
  now: number
  /** The first frame for which sound can still be scheduled. */
  soonest: number
  /** The end of the previous chunk, if there is one. */
  end?: number
}

export interface Place {
  start: number
  /** The number of frames to leave out at the beginning, because their time is over. */
  skip: number
  /**
   * The number of frames that the chunk takes to play, without the skipped part. If this device is
   * ahead of the other rooms or behind them, it plays the chunk a little slower or faster.
   */
  length: number
  /** True if the chunk follows the previous one without a gap. */
  isContinuous: boolean
}

/**
 * Returns when and how to play a chunk that is `frames` long and should start at the frame `due`.
 * Returns null if the chunk has to be dropped, because it is much too late or too early.
 */
export function placeChunk(
  due: number,
  frames: number,
  { now, soonest, end = -Infinity }: Schedule,
): Place | null {
  // The negation also drops a chunk whose time is NaN.
  if (!(due >= now - MAX_LATE && due <= now + MAX_EARLY)) return null
  const isContinuous = end >= soonest && Math.abs(due - end) < MAX_GAP
  const start = isContinuous ? end : Math.max(due, soonest)
  const delay = start - due
  const skip = isContinuous && delay < ECHO_DELAY ? 0 : delay
  if (skip >= frames) return null
  const maxChange = Math.floor(frames * MAX_SPEED_CHANGE)
  const lengthChange =
    skip || Math.abs(delay) < TOLERANCE ? 0 : Math.max(-maxChange, Math.min(maxChange, delay))
  return { start, skip, length: frames - skip - lengthChange, isContinuous }
}
