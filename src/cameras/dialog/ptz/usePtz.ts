import { useEventListener, useThrottleFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend, isHubUnavailable } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { PtzMove } from '../../types'
import { ptzRequestsOf } from './ptzRequests'

/**
 * The shortest time between two moves that are sent for the joystick. The joystick emits far more
 * directions than the camera's motors can follow.
 */
const MOVE_INTERVAL_MS = 200
/** When the wheel hasn't turned for this long, the camera stops zooming. */
const WHEEL_STOP_MS = 300
const WHEEL_SPEED = 0.8
const ERROR_INTERVAL_MS = 5000

/**
 * Returns functions to move and stop a camera. A moving camera is also stopped when the dialog
 * closes or the page is hidden.
 */
export function usePtz(cameraId: string | number) {
  let isMoving = false
  let pendingMove: PtzMove | null = null
  let joystickTimer: ReturnType<typeof setTimeout> | undefined
  let wheelTimer: ReturnType<typeof setTimeout> | undefined
  const requests = ptzRequestsOf(cameraId)

  /** Shows at most one error every five seconds, because one gesture sends many moves. */
  const showError = useThrottleFn(
    (error: unknown) => useToast().error(`The camera isn't responding: ${reasonOf(error)}`),
    ERROR_INTERVAL_MS,
  )

  /**
   * Sends a command. Returns true if the hub has responded, even with an error. Otherwise, the
   * command may be lost.
   */
  async function send(
    command: 'move' | 'stop' | 'click-center',
    body?: object,
    isRepeated = false,
  ): Promise<boolean> {
    try {
      await apiSend('POST', apiPath`/cameras/${cameraId}/ptz/${command}`, body)
      return true
    } catch (error) {
      console.error(`[CameraModal] ${command} PTZ failed:`, error)
      if (!isRepeated) void showError(error)
      return !isHubUnavailable(error)
    }
  }

  function move(direction: PtzMove) {
    isMoving = true
    requests.trackMove(send('move', direction))
  }

  function stop() {
    isMoving = false
    clearTimeout(joystickTimer)
    clearTimeout(wheelTimer)
    joystickTimer = undefined
    pendingMove = null
    void requests.stop((isRepeated) => send('stop', undefined, isRepeated))
  }

  function moveThrottled(direction: PtzMove) {
    move(direction)
    pendingMove = null
    joystickTimer = setTimeout(() => {
      joystickTimer = undefined
      if (pendingMove) moveThrottled(pendingMove)
    }, MOVE_INTERVAL_MS)
  }

  /**
   * Moves the camera in the joystick's direction. If all values are 0, the camera stops at once.
   */
  function steer(direction: PtzMove) {
    if (!direction.x && !direction.y && !direction.zoom) stop()
    else if (joystickTimer) pendingMove = direction
    else moveThrottled(direction)
  }

  function zoomByWheel(isCloser: boolean) {
    move({ x: 0, y: 0, zoom: isCloser ? WHEEL_SPEED : -WHEEL_SPEED })
    clearTimeout(wheelTimer)
    wheelTimer = setTimeout(stop, WHEEL_STOP_MS)
  }

  function center(point: { x: number; y: number }) {
    stop()
    void requests.goTo(() => send('click-center', point))
  }

  const stopIfMoving = () => isMoving && stop()
  useEventListener(document, 'visibilitychange', () => document.hidden && stopIfMoving())
  onScopeDispose(stopIfMoving)

  return { move, stop, steer, zoomByWheel, center }
}
