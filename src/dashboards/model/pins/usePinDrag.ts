import { onScopeDispose, shallowRef } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { trackDrag } from '../../plan/trackDrag'
import type { WidgetConfig } from '../../types'
import { pinSizeOf } from '../placement'

const MIN_SIZE = 30

interface Options {
  /** Returns the point of the model's surface under the pointer. */
  pointUnder: (event: PointerEvent) => { x: number; y: number; z: number } | undefined
  /** Returns the scale at which a pin is drawn now: 1 is its full size. */
  scaleOf: (widget: DashboardWidgetRecord) => number
  /** Saves the changed settings, and shows them at once. */
  save: (id: string, changes: WidgetConfig) => void
}

/** Moves and resizes pins on the model, by mouse, pen or finger. */
export function usePinDrag({ pointUnder, scaleOf, save }: Options) {
  /** The widget that is being dragged, with its new settings. */
  const draft = shallowRef<DashboardWidgetRecord | null>(null)
  let cancelDrag: (() => void) | undefined

  /**
   * Drags a pin until the pointer is released. `changesAt` returns the settings that change with
   * the pointer's position. It is called at most once per frame.
   */
  function drag(
    event: PointerEvent,
    widget: DashboardWidgetRecord,
    changesAt: (event: PointerEvent) => WidgetConfig | undefined,
  ) {
    cancelDrag?.()
    let lastEvent: PointerEvent | undefined
    let changes: WidgetConfig | undefined
    let frame = 0

    function step() {
      frame = 0
      changes = (lastEvent && changesAt(lastEvent)) ?? changes
      lastEvent = undefined
      if (changes) draft.value = { ...widget, widgetConfig: { ...widget.widgetConfig, ...changes } }
    }
    cancelDrag = trackDrag(event, {
      begin() {},
      move(at) {
        lastEvent = at
        frame ||= requestAnimationFrame(step)
      },
      end(isKept) {
        cancelAnimationFrame(frame)
        if (lastEvent) step()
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
    const scale = scaleOf(widget)
    const resizeTo = (size: number, offset: number) =>
      Math.max(MIN_SIZE, Math.round(size + offset / scale))
    drag(event, widget, ({ clientX, clientY }) => ({
      w: resizeTo(width, clientX - event.clientX),
      h: resizeTo(height, clientY - event.clientY),
    }))
  }

  onScopeDispose(() => cancelDrag?.())

  return { draft, move, resize }
}
