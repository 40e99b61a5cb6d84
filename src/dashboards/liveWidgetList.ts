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
   * Returns a widget with its unsaved changes. As long as nothing changes, each call returns the
   * same object, so that Vue doesn't render the card again.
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
    // If a widget has changed since `prefetch` sent its request, the response is outdated. Then
    // send a new request.
    const isCurrent = earlyRequest && (isOther || earlyRequest.listBefore === saved.list.value)
    if (isOther) saved.ignorePending()
    openDashboardId = dashboardId
    await saved.load(() => (isCurrent ? earlyRequest.answer : readWidgets(dashboardId)))
  }

  /**
   * Removes all widgets from the screen immediately, for example when the user opens another
   * dashboard. Otherwise a tap could still hit an old widget until the new ones are loaded.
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
   * so that the hub gets the changes in the right order. If `save` fails, the changes disappear
   * from the screen.
   * `save` calls `pendingChange(id)` to get the change that it has to send for a widget. This is
   * undefined if the widget has been changed again meanwhile: the newer change includes the older
   * one, and has a `save` of its own.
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
   * Removes a deleted widget and its unsaved changes. If a new size of the widget is still being
   * saved, the hub refuses the request, because the widget is gone. `resizeWidget` shows no error
   * then, because there is no unsaved change any more.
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
     * Waits until all earlier changes are saved, then reads a widget from the hub. The widgets on
     * the screen aren't updated.
     */
    async readWidget(id: string) {
      const dashboardId = openDashboardId
      await lastSave
      return (await readNow(dashboardId))(id)
    },
  }
}
