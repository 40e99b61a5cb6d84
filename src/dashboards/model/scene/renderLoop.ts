/** The longest step of a movement, in seconds. Without it the camera would jump after a pause. */
const MAX_STEP = 0.1

/**
 * Draws frames only when they are needed: `wake` requests one, and as long as `draw` returns true,
 * another one follows.
 */
export function createRenderLoop(draw: (seconds: number) => boolean) {
  let request = 0
  let last = 0

  function step(now: number) {
    request = 0
    const seconds = last ? Math.min((now - last) / 1000, MAX_STEP) : 0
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
