/**
 * The longest time in seconds for which one frame moves the camera. Without this limit, the camera
 * would jump when drawing has paused for a while.
 */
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
