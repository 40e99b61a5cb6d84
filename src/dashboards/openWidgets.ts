import { computed, shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { liveList } from '@/core/liveList'
import { heldNow, saysSame } from '@/core/ownChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson } from '@/core/transport'
import { normalizeDashboardWidget, normalizeList } from '@/devices/model/normalizers'
import type { DashboardWidgetRecord } from '@/devices/model/types'

/** Only sets values: it is laid over whatever the hub holds. */
export type WidgetChange = (widget: DashboardWidgetRecord) => DashboardWidgetRecord

/** By widget. Its size is saved apart from its settings, and neither waits for the other. */
type Unsaved = Map<string, WidgetChange>

async function read(dashboardId: string) {
  const answer = await apiJson<{ widgets?: unknown[] } | null>(apiPath`/dashboards/${dashboardId}`)
  return normalizeList(answer?.widgets ?? [], normalizeDashboardWidget)
}

/** The widgets of the dashboard that is open, with what was changed here and isn't saved yet. */
export function openWidgets() {
  let openId = ''
  const saved = liveList<DashboardWidgetRecord>({
    read: () => read(openId),
    reason: () => 'Failed to load dashboard',
  })
  const unsaved = {
    settings: shallowReactive<Unsaved>(new Map()),
    size: shallowReactive<Unsaved>(new Map()),
  }
  const drawn = new WeakMap<
    object,
    { by: (WidgetChange | undefined)[]; as: DashboardWidgetRecord }
  >()

  /** The same record as long as nothing else is to be seen: its card isn't drawn anew. */
  function shownOf(widget: DashboardWidgetRecord) {
    const by = [unsaved.settings.get(widget.id), unsaved.size.get(widget.id)]
    const last = drawn.get(widget)
    if (last?.by.every((change, index) => change === by[index])) return last.as
    const changed = by.reduce((now, change) => change?.(now) ?? now, widget)
    const as = saysSame(changed, widget) ? widget : changed
    drawn.set(widget, { by, as })
    return as
  }
  const list = computed(() =>
    unsaved.settings.size + unsaved.size.size > 0
      ? saved.list.value.map(shownOf)
      : saved.list.value,
  )

  let early: { id: string; answer: Promise<DashboardWidgetRecord[]>; known: object } | undefined

  /** Asks for widgets that `load` is to take, before it is known whether they can be shown. */
  function expect(dashboardId: string) {
    const answer = read(dashboardId)
    answer.catch(() => {})
    early = { id: dashboardId, answer, known: saved.list.value }
  }

  async function load(dashboardId: string): Promise<void> {
    const isOther = dashboardId !== openId
    const asked = early?.id === dashboardId ? early : undefined
    early = undefined
    // What has changed since it was asked for isn't in it.
    const isCurrent = asked && (isOther || asked.known === saved.list.value)
    if (isOther) saved.drop()
    openId = dashboardId
    await saved.load(() => (isCurrent ? asked.answer : read(dashboardId)))
  }

  /** Nobody is to tap on a widget of the dashboard that he has just left. */
  function leave() {
    saved.drop()
    saved.rest()
    saved.list.value = []
    openId = ''
  }

  /** How a widget is saved now, after all that was changed here, as far as the hub tells. */
  async function readNow(dashboardId: string) {
    const held = await heldNow(() => read(dashboardId))
    return (id: string) => (held ? held.find((widget) => widget.id === id) : saved.get(id))
  }

  let turns = Promise.resolve()

  /**
   * Shows changes at once. `save` has its turn after those before it, so that the hub gets them in
   * their order. `due` answers what of a widget is to be saved; nothing, if it has been changed again,
   * which has a turn of its own. What wasn't saved goes back.
   */
  function change(
    what: keyof typeof unsaved,
    changes: Iterable<readonly [string, WidgetChange]>,
    save: (
      due: (id: string) => WidgetChange | undefined,
      now: () => ReturnType<typeof readNow>,
    ) => Promise<void>,
  ): Promise<void> {
    const all = unsaved[what]
    const mine: Unsaved = new Map()
    for (const [id, next] of changes) {
      const before = all.get(id)
      mine.set(id, before ? (widget) => next(before(widget)) : next)
      all.set(id, mine.get(id)!)
    }
    const due = (id: string) => (all.get(id) === mine.get(id) ? mine.get(id) : undefined)
    const isSame = sameSession()
    const dashboardId = openId
    const turn = turns
      .then(() => (isSame() ? save(due, () => readNow(dashboardId)) : undefined))
      .finally(() => {
        for (const id of mine.keys()) if (due(id)) all.delete(id)
      })
    turns = turn.catch(() => {})
    return turn
  }

  /** Nothing is left to be saved of it, nor to be told of that. */
  function remove(id: string) {
    for (const changes of Object.values(unsaved)) changes.delete(id)
    saved.remove(id)
  }

  onSessionEnd(() => {
    openId = ''
    early = undefined
    for (const changes of Object.values(unsaved)) changes.clear()
  })

  return {
    ...saved,
    list,
    expect,
    load,
    leave,
    remove,
    change,
    /** A widget as the hub holds it right before a save; what is shown stays. */
    async readWidget(id: string) {
      const dashboardId = openId
      await turns
      return (await readNow(dashboardId))(id)
    },
  }
}
