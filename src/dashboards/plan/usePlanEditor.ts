import { onScopeDispose, shallowReactive } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { useToastOnError } from '@/shell/useToastOnError'
import type { PanZoom } from '@/ui/usePanZoom'
import type { WidgetConfig } from '../types'
import { useDashboardStore } from '../useDashboardStore'
import { boxOf, cornerAt, moveBoxes, resizeBox, type Box, type Direction } from './boxes'
import type { Canvas } from './canvas'
import { trackDrag } from './trackDrag'
import type { Selection } from './useSelection'

type BoxChange = Partial<Box>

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
  const changes = shallowReactive(new Map<string, BoxChange>())
  const draggedIds = shallowReactive(new Set<string>())
  let cancelDrag: (() => void) | undefined

  const currentBoxOf = (widget: DashboardWidgetRecord): Box => ({
    ...boxOf(widget.widgetConfig, canvas()),
    ...changes.get(widget.id),
  })
  const selectedPlaces = () =>
    new Map(selection.widgets.value.map((widget) => [widget.id, currentBoxOf(widget)]))

  const addChange = (id: string, next: BoxChange) =>
    changes.set(id, { ...changes.get(id), ...next })

  /** Saves new places. The store shows them at once. */
  function save(places: ReadonlyMap<string, BoxChange>) {
    const widgetChanges = [...places].map(
      ([id, place]) => [id, (settings: WidgetConfig) => ({ ...settings, ...place })] as const,
    )
    void toastOnError(store.changeWidgets(widgetChanges))
  }

  /**
   * Follows a drag until the pointer is released, then saves what has changed. `startPlaces` has
   * the places of the widgets before the drag. `move` is called for each movement, and updates
   * `changes`.
   */
  function trackChanges(
    event: PointerEvent,
    startPlaces: ReadonlyMap<string, Box>,
    move: (event: PointerEvent) => void,
    begin = () => {},
  ) {
    cancelDrag?.()
    cancelDrag = trackDrag(event, {
      begin,
      move,
      end(isKept) {
        draggedIds.clear()
        const hasChanged = ([id, place]: [string, BoxChange]) =>
          Object.entries(place).some(
            ([key, value]) => startPlaces.get(id)![key as keyof Box] !== value,
          )
        const changedBoxes = new Map([...changes].filter(hasChanged))
        changes.clear()
        if (isKept && changedBoxes.size > 0) save(changedBoxes)
      },
    })
  }
  onScopeDispose(() => cancelDrag?.())

  function drag(event: PointerEvent, id: string) {
    if (!selection.has(id)) selection.selectOnly(id)
    const startPlaces = selectedPlaces()
    const start = view.clientToLayout(event.clientX, event.clientY)
    if (!start) return
    const { x, y } = startPlaces.get(id)!
    const grabOffset = { x: start.x - x, y: start.y - y }
    let places = startPlaces
    trackChanges(
      event,
      startPlaces,
      ({ clientX, clientY }) => {
        const to = view.clientToLayout(clientX, clientY)
        if (!to) return
        const corner = cornerAt(to.x - grabOffset.x, to.y - grabOffset.y, canvas())
        const currentBox = places.get(id)!
        const movedPlaces = moveBoxes(
          places,
          corner.x - currentBox.x,
          corner.y - currentBox.y,
          canvas(),
        )
        if (movedPlaces) showPlaces((places = movedPlaces))
      },
      () => startPlaces.forEach((_, one) => draggedIds.add(one)),
    )
  }

  function showPlaces(places: Map<string, Box>) {
    for (const [id, { x, y }] of places) addChange(id, { x, y })
  }

  function resize(event: PointerEvent, id: string, direction: Direction) {
    if (!selection.has(id)) selection.selectOnly(id)
    const startPlaces = selectedPlaces()
    trackChanges(event, startPlaces, ({ clientX, clientY }) => {
      const right = (clientX - event.clientX) / view.scale.value
      const down = (clientY - event.clientY) / view.scale.value
      for (const [one, box] of startPlaces) {
        addChange(one, resizeBox(box, direction, right, down, canvas()))
      }
    })
  }

  /** Moves the selected widgets by one step of the arrow keys. */
  function nudge(dx: number, dy: number) {
    const next = moveBoxes(selectedPlaces(), dx, dy, canvas())
    if (next) save(new Map([...next].map(([id, { x, y }]) => [id, { x, y }])))
  }

  function setSize(size: Pick<Box, 'w' | 'h'>) {
    save(new Map(selection.widgets.value.map(({ id }) => [id, size])))
  }

  return { currentBoxOf, draggedIds, drag, resize, nudge, setSize }
}

export type PlanEditor = ReturnType<typeof usePlanEditor>
