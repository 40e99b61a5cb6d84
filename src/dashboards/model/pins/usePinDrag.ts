import { onScopeDispose, shallowRef } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { followHand } from '../../plan/followHand'
import type { WidgetConfig } from '../../types'
import { pinSizeOf } from '../placement'

const LEAST_SIZE = 30

interface Options {
  /** The surface under the pointer. */
  pointUnder: (event: PointerEvent) => { x: number; y: number; z: number } | undefined
  /** How much smaller than its full size a pin is drawn now. */
  factorOf: (widget: DashboardWidgetRecord) => number
  /** Shows the changed settings at once. */
  save: (id: string, changes: WidgetConfig) => void
}

/** Pins that are moved over the model, or made larger, by mouse, pen or finger. */
export function usePinDrag({ pointUnder, factorOf, save }: Options) {
  /** The pin under the hand as it would be stored. */
  const draft = shallowRef<DashboardWidgetRecord | null>(null)
  let release: (() => void) | undefined

  /** `follow` answers what changes with the pointer; it is asked once a frame. */
  function drag(
    event: PointerEvent,
    widget: DashboardWidgetRecord,
    follow: (event: PointerEvent) => WidgetConfig | undefined,
  ) {
    release?.()
    let latest: PointerEvent | undefined
    let changes: WidgetConfig | undefined
    let frame = 0

    function step() {
      frame = 0
      changes = (latest && follow(latest)) ?? changes
      latest = undefined
      if (changes) draft.value = { ...widget, widgetConfig: { ...widget.widgetConfig, ...changes } }
    }
    release = followHand(event, {
      begin() {},
      move(at) {
        latest = at
        frame ||= requestAnimationFrame(step)
      },
      end(isKept) {
        cancelAnimationFrame(frame)
        if (latest) step()
        draft.value = null
        if (isKept && changes) save(widget.id, changes)
      },
    })
  }

  function move(event: PointerEvent, widget: DashboardWidgetRecord) {
    drag(event, widget, (at) => {
      const point = pointUnder(at)
      return point && { x3d: point.x, y3d: point.y, z3d: point.z }
    })
  }

  function resize(event: PointerEvent, widget: DashboardWidgetRecord) {
    const { width, height } = pinSizeOf(widget)
    const factor = factorOf(widget)
    const sized = (size: number, way: number) =>
      Math.max(LEAST_SIZE, Math.round(size + way / factor))
    drag(event, widget, ({ clientX, clientY }) => ({
      w: sized(width, clientX - event.clientX),
      h: sized(height, clientY - event.clientY),
    }))
  }

  onScopeDispose(() => release?.())

  return { draft, move, resize }
}
