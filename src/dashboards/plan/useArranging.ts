/*
 * Lets the user drag, resize and nudge the selected widgets, and shows the result before it is
 * stored. Each action writes to a shared map of changes, which `placeOf` lays over the stored
 * boxes. When a gesture is kept, its changed widgets go to a save queue, and an entry leaves the
 * map once its save is through, unless it was replaced meanwhile. A cancelled gesture puts back
 * the entries it found.
 */
import { onScopeDispose, shallowReactive } from 'vue'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { useTold } from '@/shell/useTold'
import type { PanZoom } from '@/ui/usePanZoom'
import { useDashboardStore } from '../useDashboardStore'
import { boxOf, cornerAt, moved, resized, type Box, type Direction } from './boxes'
import type { Canvas } from './canvas'
import { followHand } from './followHand'
import type { Selection } from './useSelection'

type Change = Partial<Box>

/**
 * Moving and sizing the selected widgets of a plan. While a hand does it, only they are drawn anew; the
 * hub hears of it when the hand lets go.
 */
export function useArranging(
  selection: Selection,
  view: Pick<PanZoom, 'clientToLayout' | 'scale'>,
  canvas: () => Canvas,
) {
  const store = useDashboardStore()
  const { told } = useTold()
  /** What differs from the stored places: under the hand, or on its way to the hub. */
  const changes = shallowReactive(new Map<string, Change>())
  // Filled only when a drag really begins, so a mere click marks nothing. Resizing leaves it
  // empty.
  const dragged = shallowReactive(new Set<string>())
  let release: (() => void) | undefined
  // The end of the save queue. Each save is chained to it, so two saves never overlap.
  let saving = Promise.resolve()

  const placeOf = (widget: DashboardWidgetRecord): Box => ({
    ...boxOf(widget.widgetConfig, canvas()),
    ...changes.get(widget.id),
  })
  const selectedPlaces = () =>
    new Map(selection.widgets.value.map((widget) => [widget.id, placeOf(widget)]))

  // Always stores a new object, because saving compares entries by identity to notice newer
  // changes. Merging keeps a pending position when only the size changes.
  const change = (id: string, next: Change) => changes.set(id, { ...changes.get(id), ...next })

  function save(ids: Iterable<string>) {
    const asked = new Map([...ids].map((id) => [id, changes.get(id)]))
    saving = saving.then(async () => {
      await told(send(asked))
      // What was changed again meanwhile has a turn of its own.
      for (const [id, sent] of asked) if (changes.get(id) === sent) changes.delete(id)
    })
  }

  async function send(asked: Map<string, Change | undefined>) {
    for (const [id, place] of asked) {
      // Somebody else may have changed its settings, or taken it away.
      const widget = store.widgets.find((item) => item.id === id)
      if (!widget || changes.get(id) !== place) continue
      // The current settings are read just before sending, so only the changed fields of the box
      // are overwritten.
      await store.updateWidget(id, { widgetConfig: { ...widget.widgetConfig, ...place } })
    }
  }

  /** `before` are the places that the hand changes by `move`. */
  function hand(
    event: PointerEvent,
    before: ReadonlyMap<string, Box>,
    move: (event: PointerEvent) => void,
    begin = () => {},
  ) {
    // Cancelling an unfinished gesture restores its entries, so this must come before `earlier` is
    // read.
    release?.()
    const earlier = new Map([...before.keys()].map((id) => [id, changes.get(id)]))
    release = followHand(event, {
      begin,
      move,
      end(isKept) {
        dragged.clear()
        // A widget that is back where it started doesn't count as changed and isn't saved.
        const isOther = (id: string) =>
          Object.entries(changes.get(id) ?? {}).some(
            ([key, value]) => before.get(id)![key as keyof Box] !== value,
          )
        const changed = [...before.keys()].filter((id) => isKept && isOther(id))
        for (const [id, place] of earlier) {
          if (changed.includes(id)) continue
          // Puts back the very same object, so that a save already under way still recognises it.
          if (place) changes.set(id, place)
          else changes.delete(id)
        }
        if (changed.length > 0) save(changed)
      },
    })
  }
  onScopeDispose(() => release?.())

  function drag(event: PointerEvent, id: string) {
    // The pressed widget must be in the selection, or `before` would have no box for it.
    if (!selection.has(id)) selection.only(id)
    const before = selectedPlaces()
    const from = view.clientToLayout(event.clientX, event.clientY)
    if (!from) return
    const { x, y } = before.get(id)!
    // Keeps the distance from the corner to the pointer, so the widget doesn't jump. Pressed at
    // 470 with `x` 463, the grip is 7, and a pointer at 507 puts the corner at 500.
    const grip = { x: from.x - x, y: from.y - y }
    let places = before
    hand(
      event,
      before,
      ({ clientX, clientY }) => {
        const to = view.clientToLayout(clientX, clientY)
        if (!to) return
        const corner = cornerAt(to.x - grip.x, to.y - grip.y, canvas())
        const now = places.get(id)!
        // The step is measured from the last accepted places. If the move is refused, the group
        // waits there.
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
    hand(event, before, ({ clientX, clientY }) => {
      // Screen distance becomes canvas distance: 50 pixels at a scale of 0.5 are 100. It is
      // counted from the press and applied to the boxes in `before`, so rounding doesn't add up.
      const right = (clientX - event.clientX) / view.scale.value
      const down = (clientY - event.clientY) / view.scale.value
      for (const [one, box] of before) {
        change(one, resized(box, direction, right, down, canvas()))
      }
    })
  }

  /** The arrow keys' step. */
  function nudge(dx: number, dy: number) {
    // Pending changes are included, so quick presses add up before the first one is saved.
    const next = moved(selectedPlaces(), dx, dy, canvas())
    if (!next) return
    place(next)
    save(next.keys())
  }

  function giveSize(size: Pick<Box, 'w' | 'h'>) {
    for (const { id } of selection.widgets.value) change(id, size)
    save(selection.widgets.value.map(({ id }) => id))
  }

  return { placeOf, dragged, drag, resize, nudge, giveSize }
}

export type Arranging = ReturnType<typeof useArranging>
