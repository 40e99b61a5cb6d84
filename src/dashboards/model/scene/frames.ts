/** A longer pause must not become a leap. */
const LONGEST_STEP = 0.1

/**
 * Draws when woken, and goes on as long as `draw` says that there is more to come. Nothing runs
 * while everything stands still.
 */
export function createFrames(draw: (seconds: number) => boolean) {
  let request = 0
  let last = 0

  function step(now: number) {
    request = 0
    const seconds = last ? Math.min((now - last) / 1000, LONGEST_STEP) : 0
    last = now
    if (draw(seconds)) wake()
    else if (!request) last = 0
  }

  function wake() {
    request ||= requestAnimationFrame(step)
  }

  function stop() {
    cancelAnimationFrame(request)
    request = last = 0
  }

  return { wake, stop }
}
