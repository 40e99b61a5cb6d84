import { promiseTimeout, useEventListener, useThrottleFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend, isUnanswered } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { PtzMove } from '../../types'
import { turnsOf, turnTo } from './turns'

/** A joystick reports each twitch of a finger; motors want to hear of it a few times a second. */
const WINDOW_MS = 200
/** A wheel that rests for so long has ended its turn. */
const REST_MS = 300
const WHEEL_SPEED = 0.8
const TOLD_MS = 5000
/** By then a camera that nobody could stop has come to its end. */
const STOP_TRIES = 30
const STOP_AGAIN_MS = 1000

/** Moves a camera, and never leaves it moving: not when the dialog closes, nor behind a hidden page. */
export function usePtz(cameraId: string | number) {
  let isMoving = false
  let pending: PtzMove | null = null
  let joystick: ReturnType<typeof setTimeout> | undefined
  let wheel: ReturnType<typeof setTimeout> | undefined
  const turns = turnsOf(cameraId)

  /** One gesture sends many moves: that none of them arrives is said once. */
  const tell = useThrottleFn(
    (error: unknown) => useToast().error(`The camera does not follow: ${reasonOf(error)}`),
    TOLD_MS,
  )

  /** Answers whether the hub has heard it. */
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
      if (!isRepeated) void tell(error)
      return !isUnanswered(error)
    }
  }

  function move(direction: PtzMove) {
    isMoving = true
    turns.latestStop.drop()
    turns.latestPlace.drop()
    turns.place = null
    const sent = send('move', direction)
    turns.underWay.add(sent)
    void sent.then(() => turns.underWay.delete(sent))
  }

  /** A stop that gets lost, or arrives before a move that was sent earlier, is sent again. */
  async function sendStop() {
    const isLatest = turns.latestStop()
    for (let tries = 0; tries < STOP_TRIES && isLatest(); tries++) {
      const overtaken = [...turns.underWay]
      const isHeard = await send('stop', undefined, tries > 0)
      if (isHeard && overtaken.length === 0) return
      await Promise.all(overtaken)
      if (!isHeard) await promiseTimeout(STOP_AGAIN_MS)
      // Whoever has sent it to a place meanwhile wants it to get there.
      if (await turns.place) return
    }
  }

  function stop() {
    isMoving = false
    clearTimeout(joystick)
    clearTimeout(wheel)
    joystick = undefined
    pending = null
    void sendStop()
  }

  function passOn(direction: PtzMove) {
    move(direction)
    pending = null
    joystick = setTimeout(() => {
      joystick = undefined
      if (pending) passOn(pending)
    }, WINDOW_MS)
  }

  /** As a joystick says; zeros stop the camera at once. */
  function steer(direction: PtzMove) {
    if (!direction.x && !direction.y && !direction.zoom) stop()
    else if (joystick) pending = direction
    else passOn(direction)
  }

  function turnWheel(isCloser: boolean) {
    move({ x: 0, y: 0, zoom: isCloser ? WHEEL_SPEED : -WHEEL_SPEED })
    clearTimeout(wheel)
    wheel = setTimeout(stop, REST_MS)
  }

  function center(point: { x: number; y: number }) {
    stop()
    void turnTo(cameraId, () => send('click-center', point))
  }

  const halt = () => isMoving && stop()
  useEventListener(document, 'visibilitychange', () => document.hidden && halt())
  onScopeDispose(halt)

  return { move, stop, steer, turnWheel, center }
}
