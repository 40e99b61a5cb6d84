import { onScopeDispose } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiClient } from '@/core/transport'
import type { PtzMove } from '../types'

/** A joystick reports each twitch of a finger; motors want to hear of it a few times a second. */
const WINDOW_MS = 200

/** Moves a camera as its joystick says. Zeros stop it at once. */
export function usePtz(cameraId: string | number) {
  let isMoving = false
  let pending: PtzMove | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  const send = (path: string, body?: PtzMove) =>
    apiClient
      .post(path, body)
      .catch((error) => console.error('[CameraModal] Camera did not move:', error))

  function sendMove(move: PtzMove) {
    void send(apiPath`/cameras/${cameraId}/ptz/move`, move)
    isMoving = true
    pending = null
    timer = setTimeout(() => {
      timer = undefined
      if (pending) sendMove(pending)
    }, WINDOW_MS)
  }

  function steer(move: PtzMove) {
    if (!move.x && !move.y && !move.zoom) stop()
    else if (timer) pending = move
    else sendMove(move)
  }

  function stop() {
    isMoving = false
    clearTimeout(timer)
    timer = undefined
    pending = null
    void send(apiPath`/cameras/${cameraId}/ptz/stop`)
  }

  // Closed under the finger, the dialog must not leave the camera turning.
  onScopeDispose(() => isMoving && stop())

  return { steer }
}
