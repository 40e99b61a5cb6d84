/* Video elements that follow one playhead, each with a file of its own. */

interface Film {
  /** When its file begins. */
  start: number
  /** How long the last jump took, in seconds: the next one lands that much ahead. */
  took: number
  jumpedAt: number
}

/** In seconds of film: nearer than this, nobody sees a difference. */
const CLOSE = 0.1

const films = new WeakMap<HTMLVideoElement, Film>()

const placeOf = ({ start }: Film, moment: number) => Math.max(0, (moment - start) / 1000)

/** Unless the playhead jumped, a film that is shown already stays where it is. */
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

/** The box goes black. */
export function clearFilm(video: HTMLVideoElement) {
  if (!video.hasAttribute('src')) return
  video.removeAttribute('src')
  video.load()
}

/**
 * While a film waits for its data the playhead goes on, and the other films with it. From far behind
 * it jumps to where they are; what is left it makes up for by running a little faster or slower.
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
