import { promiseTimeout } from '@vueuse/core'
import { latestWins, withTimeout } from '@/core/async'

/**
 * Before the camera is sent to a preset or point, `goTo` waits for the responses to earlier moves,
 * but no longer than this.
 */
const MOVE_TIMEOUT_MS = 5000
/**
 * The largest number of times that a stop is sent. After so many attempts, the camera has reached
 * the end of its range anyway.
 */
const STOP_TRIES = 30
const STOP_RETRY_MS = 1000

/**
 * Tracks the PTZ requests of one camera. On a slow connection, requests can reach the hub in the
 * wrong order. The returned functions repeat or delay them, so that the camera still ends up where
 * the user wants it.
 */
function trackPtzRequests() {
  /** Moves that the hub hasn't responded to yet. */
  const pendingMoves = new Set<Promise<unknown>>()
  const latestStop = latestWins()
  const latestGoTo = latestWins()
  /**
   * Resolves to true if the hub has accepted the last request to go to a preset or point. Null if
   * no such request was sent after the last move.
   */
  let goToAccepted: Promise<boolean> | null = null

  return {
    /**
     * Remembers a move until its request has ended. `sent` is the promise of the request, and must
     * never reject.
     */
    trackMove(sent: Promise<unknown>) {
      latestStop.drop()
      latestGoTo.drop()
      goToAccepted = null
      pendingMoves.add(sent)
      void sent.then(() => pendingMoves.delete(sent))
    },

    /**
     * Stops the camera. The stop is sent again if it was lost, or if an earlier move may have
     * reached the hub after the stop.
     */
    async stop(send: (isRepeated: boolean) => Promise<boolean>) {
      const isLatest = latestStop()
      for (let tries = 0; tries < STOP_TRIES && isLatest(); tries++) {
        const earlierMoves = [...pendingMoves]
        const hasResponse = await send(tries > 0)
        if (hasResponse && earlierMoves.length === 0) return
        await Promise.all(earlierMoves)
        if (!hasResponse) await promiseTimeout(STOP_RETRY_MS)
        // If the camera was sent to a preset or point meanwhile, don't stop it.
        if (await goToAccepted) return
      }
    },

    /**
     * Sends the camera to a preset or point, but first waits for the responses to earlier moves: a
     * move that reaches the hub later would turn the camera away again. If the user moves the
     * camera during this wait, the request isn't sent.
     */
    async goTo(request: () => Promise<unknown>) {
      const isLatest = latestGoTo()
      async function send() {
        if (pendingMoves.size > 0) await withTimeout(MOVE_TIMEOUT_MS, Promise.all(pendingMoves))
        return isLatest() && request()
      }
      const sent = send()
      goToAccepted = sent.then(
        (answer) => answer !== false,
        () => false,
      )
      await sent
    },
  }
}

const requestsByCamera = new Map<string, ReturnType<typeof trackPtzRequests>>()

/**
 * Returns the tracker of a camera. The joystick, the picture and the presets have to share it,
 * because a request from one of them may have to wait for a request from another.
 */
export function ptzRequestsOf(cameraId: string | number) {
  const id = String(cameraId)
  const requests = requestsByCamera.get(id) ?? trackPtzRequests()
  requestsByCamera.set(id, requests)
  return requests
}
