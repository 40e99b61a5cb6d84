/* Keeps video elements in sync with one playhead. Each plays a file of its own. */

interface VideoState {
  /** The timestamp at which the recording begins. */
  start: number
  /**
   * How long the last seek took, in seconds. The playhead moves on during a seek, so the next seek
   * goes further ahead by this time.
   */
  seekSeconds: number
  seekStartedAt: number
}

/**
 * If a video is off by less than this, in seconds, it counts as in sync, because the difference
 * isn't visible.
 */
const IN_SYNC_SECONDS = 0.1

const videoStates = new WeakMap<HTMLVideoElement, VideoState>()

const secondsInto = ({ start }: VideoState, moment: number) => Math.max(0, (moment - start) / 1000)

/**
 * Loads a recording into a video element and seeks to `moment`, the time of the playhead. If the
 * element already has this recording, it seeks only if the playhead has jumped.
 */
export function showRecording(
  video: HTMLVideoElement,
  { address, start }: { address: string; start: number },
  moment: number,
  isJump: boolean,
) {
  const state = { start, seekSeconds: videoStates.get(video)?.seekSeconds ?? 0, seekStartedAt: 0 }
  videoStates.set(video, state)
  const isNew = video.getAttribute('src') !== address || video.error
  if (isNew) video.src = address
  if (isNew || isJump) video.currentTime = secondsInto(state, moment)
}

/** Unloads the recording. The video element turns black. */
export function unloadVideo(video: HTMLVideoElement) {
  if (!video.hasAttribute('src')) return
  video.removeAttribute('src')
  video.load()
}

/**
 * Corrects a video that has fallen behind the playhead, for example because it had to wait for
 * data. If it is off by more than a second, it seeks. Otherwise it plays a little faster or slower
 * until it is in sync.
 */
export function syncVideo(video: HTMLVideoElement, moment: number, speed: number) {
  const state = videoStates.get(video)
  const isRunning = !video.paused && !video.seeking && video.readyState > video.HAVE_CURRENT_DATA
  if (!state || !isRunning) return
  const now = performance.now()
  if (state.seekStartedAt) state.seekSeconds = (now - state.seekStartedAt) / 1000
  state.seekStartedAt = 0
  const lag = secondsInto(state, moment) - video.currentTime
  if (Math.abs(lag) > speed) {
    state.seekStartedAt = now
    video.currentTime = secondsInto(state, moment) + state.seekSeconds * speed
    video.playbackRate = speed
  } else {
    const change = Math.max(-speed / 2, Math.min(speed / 2, lag))
    video.playbackRate = Math.abs(lag) < IN_SYNC_SECONDS ? speed : speed + change
  }
}
