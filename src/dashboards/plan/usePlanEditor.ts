import { onScopeDispose, shallowReactive } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { useToastOnError } from '@/shell/useToastOnError'
import type { PanZoom } from '@/ui/usePanZoom'
import type { WidgetConfig } from '../types'
import { useDashboardStore } from '../useDashboardStore'
import { boxOf, cornerAt, moved, resized, type Box, type Direction } from './boxes'
import type { Canvas } from './canvas'
import { trackDrag } from './trackDrag'
import type { Selection } from './useSelection'

type Change = Partial<Box>

/**
 * Moves and resizes the selected widgets of a plan. During a drag only these widgets are rendered
 * again. The hub gets the change when the drag ends.
 */
export function usePlanEditor(
  selection: Selection,
  view: Pick<PanZoom, 'clientToLayout' | 'scale'>,
  canvas: () => Canvas,
) {
  const store = useDashboardStore()
  const { toastOnError } = useToastOnError()
  /** What the current drag has changed so far, by widget id. */
  const changes = shallowReactive(new Map<string, Change>())
  const dragged = shallowReactive(new Set<string>())
  let release: (() => void) | undefined

  const placeOf = (widget: DashboardWidgetRecord): Box => ({
    ...boxOf(widget.widgetConfig, canvas()),
    ...changes.get(widget.id),
  })
  const selectedPlaces = () =>
    new Map(selection.widgets.value.map((widget) => [widget.id, placeOf(widget)]))

  const change = (id: string, next: Change) => changes.set(id, { ...changes.get(id), ...next })

  /** Saves new places. The store shows them at once. */
  function save(places: ReadonlyMap<string, Change>) {
    const asked = [...places].map(
      ([id, place]) => [id, (settings: WidgetConfig) => ({ ...settings, ...place })] as const,
    )
    void toastOnError(store.changeWidgets(asked))
  }

  /**
   * Follows a drag. `before` has the places of the widgets when it began, and `move` updates
   * `changes`.
   */
  function trackChanges(
    event: PointerEvent,
    before: ReadonlyMap<string, Box>,
    move: (event: PointerEvent) => void,
    begin = () => {},
  ) {
    release?.()
    release = trackDrag(event, {
      begin,
      move,
      end(isKept) {
        dragged.clear()
        const isOther = ([id, place]: [string, Change]) =>
          Object.entries(place).some(([key, value]) => before.get(id)![key as keyof Box] !== value)
        const changed = new Map([...changes].filter(isOther))
        changes.clear()
        if (isKept && changed.size > 0) save(changed)
      },
    })
  }
  onScopeDispose(() => release?.())

  function drag(event: PointerEvent, id: string) {
    if (!selection.has(id)) selection.only(id)
    const before = selectedPlaces()
    const from = view.clientToLayout(event.clientX, event.clientY)
    if (!from) return
    const { x, y } = before.get(id)!
    const grip = { x: from.x - x, y: from.y - y }
    let places = before
    trackChanges(
      event,
      before,
      ({ clientX, clientY }) => {
        const to = view.clientToLayout(clientX, clientY)
        if (!to) return
        const corner = cornerAt(to.x - grip.x, to.y - grip.y, canvas())
        const now = places.get(id)!
        const next = moved(places, corner.x - now.x, corner.y - now.y, canvas())
        if (next) place((places = next))
      },
      () => before.forEach((_, one) => dragged.add(one)),
    )
  }

  function place(places: Map<string, Box>) {
    for (const [id, { x, y }] of places) change(id, { x, y })
  }

  function resize(event: PointerEvent, id: string, direction: Direction) {
    if (!selection.has(id)) selection.only(id)
    const before = selectedPlaces()
    trackChanges(event, before, ({ clientX, clientY }) => {
      const right = (clientX - event.clientX) / view.scale.value
      const down = (clientY - event.clientY) / view.scale.value
      for (const [one, box] of before) {
        change(one, resized(box, direction, right, down, canvas()))
      }
    })
  }

  /** Moves the selected widgets by one step of the arrow keys. */
  function nudge(dx: number, dy: number) {
    const next = moved(selectedPlaces(), dx, dy, canvas())
    if (next) save(new Map([...next].map(([id, { x, y }]) => [id, { x, y }])))
  }

  function setSize(size: Pick<Box, 'w' | 'h'>) {
    save(new Map(selection.widgets.value.map(({ id }) => [id, size])))
  }

  return { placeOf, dragged, drag, resize, nudge, setSize }
}

export type PlanEditor = ReturnType<typeof usePlanEditor>
