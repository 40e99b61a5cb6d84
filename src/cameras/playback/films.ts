/* Keeps video elements in sync with one playhead. Each plays a file of its own. */

interface Film {
  /** The timestamp at which the recording begins. */
  start: number
  /**
   * How long the last seek took, in seconds. The next seek goes that much further ahead to make up
   * for it.
   */
  took: number
  jumpedAt: number
}

/** In seconds. A smaller difference isn't visible. */
const CLOSE = 0.1

const films = new WeakMap<HTMLVideoElement, Film>()

const placeOf = ({ start }: Film, moment: number) => Math.max(0, (moment - start) / 1000)

/**
 * Loads a recording into a video element and seeks to the playhead. If the element already has this
 * recording, it only seeks after a jump of the playhead.
 */
export function showFilm(
  video: HTMLVideoElement,
  { address, start }: { address: string; start: number },
  moment: number,
  isJump: boolean,
) {
  const film = { start, took: films.get(video)?.took ?? 0, jumpedAt: 0 }
  films.set(video, film)
  const isNew = video.getAttribute('src') !== address || video.error
  if (isNew) video.src = address
  if (isNew || isJump) video.currentTime = placeOf(film, moment)
}

/** Unloads the recording. The video element turns black. */
export function clearFilm(video: HTMLVideoElement) {
  if (!video.hasAttribute('src')) return
  video.removeAttribute('src')
  video.load()
}

/**
 * Corrects a video that has fallen behind the playhead, for example because it had to wait for
 * data. If it is off by more than a second, it seeks. Otherwise it plays a little faster or slower
 * until it is in sync.
 */
export function keepInStep(video: HTMLVideoElement, moment: number, speed: number) {
  const film = films.get(video)
  const isRunning = !video.paused && !video.seeking && video.readyState > video.HAVE_CURRENT_DATA
  if (!film || !isRunning) return
  const now = performance.now()
  if (film.jumpedAt) film.took = (now - film.jumpedAt) / 1000
  film.jumpedAt = 0
  const late = placeOf(film, moment) - video.currentTime
  if (Math.abs(late) > speed) {
    film.jumpedAt = now
    video.currentTime = placeOf(film, moment) + film.took * speed
    video.playbackRate = speed
  } else {
    const change = Math.max(-speed / 2, Math.min(speed / 2, late))
    video.playbackRate = Math.abs(late) < CLOSE ? speed : speed + change
  }
}
