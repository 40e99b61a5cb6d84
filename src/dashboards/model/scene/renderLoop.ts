/** The longest step of a movement, in seconds. Without it the camera would jump after a pause. */
const MAX_FRAME_SECONDS = 0.1

/**
 * Draws frames only when they are needed: `wake` requests one, and as long as `draw` returns true,
 * another one follows.
 */
export function createRenderLoop(draw: (seconds: number) => boolean) {
  let request = 0
  let lastTime = 0

  function step(now: number) {
    request = 0
    const seconds = lastTime ? Math.min((now - lastTime) / 1000, MAX_FRAME_SECONDS) : 0
    lastTime = now
    if (draw(seconds)) wake()
    else if (!request) lastTime = 0
  }

  function wake() {
    request ||= requestAnimationFrame(step)
  }

  function stop() {
    cancelAnimationFrame(request)
    request = lastTime = 0
  }

  return { wake, stop }
}
