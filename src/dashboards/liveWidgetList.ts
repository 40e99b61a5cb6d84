import { computed, shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { liveList } from '@/core/liveList'
import { readBeforeSave, isSameValue } from '@/core/mergeOwnChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson } from '@/core/transport'
import { normalizeDashboardWidget, normalizeList } from '@/devices/model/normalizers'
import type { DashboardWidgetRecord } from '@/devices/model/types'

/**
 * A function that returns the changed widget. It is called several times, also with newer data from
 * the hub, so it must set final values: `width: 3`, not `width + 1`.
 */
export type WidgetChange = (widget: DashboardWidgetRecord) => DashboardWidgetRecord

/**
 * Unsaved changes by widget id. Sizes and settings have a map each, so that a change of one doesn't
 * replace an unsaved change of the other.
 */
type Unsaved = Map<string, WidgetChange>

async function readWidgets(dashboardId: string) {
  const answer = await apiJson<{ widgets?: unknown[] } | null>(apiPath`/dashboards/${dashboardId}`)
  return normalizeList(answer?.widgets ?? [], normalizeDashboardWidget)
}

/** The widgets of the open dashboard, including this user's changes that aren't saved yet. */
export function liveWidgetList() {
  let openDashboardId = ''
  const saved = liveList<DashboardWidgetRecord>({
    read: () => readWidgets(openDashboardId),
    errorText: () => 'Failed to load dashboard',
  })
  const unsaved = {
    settings: shallowReactive<Unsaved>(new Map()),
    size: shallowReactive<Unsaved>(new Map()),
  }
  const shownWidgets = new WeakMap<
    object,
    { changes: (WidgetChange | undefined)[]; shownWidget: DashboardWidgetRecord }
  >()

  /**
   * Returns a widget with its unsaved changes. If nothing has changed since the last call, this is
   * the same object as before, so that Vue doesn't render the card again.
   */
  function withUnsavedChanges(widget: DashboardWidgetRecord) {
    const changes = [unsaved.settings.get(widget.id), unsaved.size.get(widget.id)]
    const lastShown = shownWidgets.get(widget)
    if (lastShown?.changes.every((change, index) => change === changes[index]))
      return lastShown.shownWidget
    const changed = changes.reduce((now, change) => change?.(now) ?? now, widget)
    const shownWidget = isSameValue(changed, widget) ? widget : changed
    shownWidgets.set(widget, { changes, shownWidget })
    return shownWidget
  }
  const list = computed(() =>
    unsaved.settings.size + unsaved.size.size > 0
      ? saved.list.value.map(withUnsavedChanges)
      : saved.list.value,
  )

  let prefetched:
    { id: string; answer: Promise<DashboardWidgetRecord[]>; listBefore: object } | undefined

  /**
   * Requests a dashboard's widgets early, while the list of dashboards may still be loading. `load`
   * then uses this response instead of sending another request.
   */
  function prefetch(dashboardId: string) {
    const answer = readWidgets(dashboardId)
    answer.catch(() => {})
    prefetched = { id: dashboardId, answer, listBefore: saved.list.value }
  }

  async function load(dashboardId: string): Promise<void> {
    const isOther = dashboardId !== openDashboardId
    const earlyRequest = prefetched?.id === dashboardId ? prefetched : undefined
    prefetched = undefined
    // If a widget has changed since the early request was sent, the early response is outdated.
    const isCurrent = earlyRequest && (isOther || earlyRequest.listBefore === saved.list.value)
    if (isOther) saved.ignorePending()
    openDashboardId = dashboardId
    await saved.load(() => (isCurrent ? earlyRequest.answer : readWidgets(dashboardId)))
  }

  /**
   * Removes all widgets at once. Otherwise, when the user opens another dashboard, they could still
   * tap the old widgets until the new ones are loaded.
   */
  function clear() {
    saved.ignorePending()
    saved.pause()
    saved.list.value = []
    openDashboardId = ''
  }

  /**
   * Reads the widgets from the hub, and returns a function that finds a widget by its id. If the
   * hub refuses the request, the function uses the widgets that were loaded last.
   */
  async function readNow(dashboardId: string) {
    const hubWidgets = await readBeforeSave(() => readWidgets(dashboardId))
    return (id: string) =>
      hubWidgets ? hubWidgets.find((widget) => widget.id === id) : saved.get(id)
  }

  let lastSave = Promise.resolve()

  /**
   * Shows changes at once, then calls `save` to send them. Each `save` waits for all earlier ones,
   * so that the hub gets the changes in the right order.
   * `save` gets a function `pendingChange`, which returns the change of a widget. If the widget has
   * been changed again meanwhile, `pendingChange` returns undefined, because the newer change has a
   * `save` of its own. If `save` fails, the widget is shown without the change again.
   */
  function change(
    kind: keyof typeof unsaved,
    changes: Iterable<readonly [string, WidgetChange]>,
    save: (
      pendingChange: (id: string) => WidgetChange | undefined,
      readCurrent: () => ReturnType<typeof readNow>,
    ) => Promise<void>,
  ): Promise<void> {
    const unsavedChanges = unsaved[kind]
    const newChanges: Unsaved = new Map()
    for (const [id, newChange] of changes) {
      const earlierChange = unsavedChanges.get(id)
      newChanges.set(id, earlierChange ? (widget) => newChange(earlierChange(widget)) : newChange)
      unsavedChanges.set(id, newChanges.get(id)!)
    }
    const pendingChange = (id: string) =>
      unsavedChanges.get(id) === newChanges.get(id) ? newChanges.get(id) : undefined
    const isSame = sameSession()
    const dashboardId = openDashboardId
    const thisSave = lastSave
      .then(() => (isSame() ? save(pendingChange, () => readNow(dashboardId)) : undefined))
      .finally(() => {
        for (const id of newChanges.keys()) if (pendingChange(id)) unsavedChanges.delete(id)
      })
    lastSave = thisSave.catch(() => {})
    return thisSave
  }

  /**
   * Removes a widget and its unsaved changes. If a new size of the widget is just being saved, the
   * hub refuses it, because the widget is gone. `resizeWidget` then finds no unsaved change, and so
   * shows no error.
   */
  function remove(id: string) {
    for (const changes of Object.values(unsaved)) changes.delete(id)
    saved.remove(id)
  }

  onSessionEnd(() => {
    openDashboardId = ''
    prefetched = undefined
    for (const changes of Object.values(unsaved)) changes.clear()
  })

  return {
    ...saved,
    list,
    prefetch,
    load,
    clear,
    remove,
    change,
    /**
     * Reads a widget from the hub when all earlier changes are saved. The list that is shown stays
     * as it is.
     */
    async readWidget(id: string) {
      const dashboardId = openDashboardId
      await lastSave
      return (await readNow(dashboardId))(id)
    },
  }
}
