// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { useToastStore } from '@/shell/useToastStore'
import { eventSender } from './collaboration'
import { useDashboardStore } from './useDashboardStore'
import { useNewWidgets } from './useNewWidgets'

/**
 * One store serves the whole run, so what a test leaves open or stored is still there when the
 * next one starts. This is why the tests compare counts with a `before` value or open the
 * dashboard they need themselves.
 */
let store: ReturnType<typeof useDashboardStore>

const lastToast = () => useToastStore().toasts.at(-1)?.message

runHub()
beforeAll(() => {
  store = useDashboardStore()
})
// `loadDashboards` picks a dashboard if none is open, but it doesn't load that dashboard's
// widgets. A test that needs widgets has to await `setActiveDashboard` first.
beforeEach(async () => {
  await signIn()
  await store.loadDashboards()
})

test('opening another dashboard removes the old widgets at once, and a late response is ignored', async () => {
  await store.setActiveDashboard('home')
  expect(store.widgets.length).toBeGreaterThan(10)

  hub.faults.delay('GET /dashboards/upstairs', 150)
  const upstairs = store.setActiveDashboard('upstairs')
  // There is no await before this check on purpose. `setActiveDashboard` clears the list before it
  // waits for anything, so no old widget can be tapped while the 150 ms response is on its way.
  expect(store.widgets).toEqual([])
  await store.setActiveDashboard('garden')
  // Wait for the slow request too, otherwise the test would end before the late response could do
  // any harm.
  await upstairs
  expect(store.widgets.every(({ dashboardId }) => dashboardId === 'garden')).toBe(true)
})

// The early request must be used by the next opening (`before + 1`), but must not be kept as a
// cache: an explicit load afterwards has to ask the hub again (`before + 2`).
test('widgets that were requested early are used once, and then requested again', async () => {
  const reads = () => hub.journal.of('GET /dashboards/garden').length
  const before = reads()
  store.prefetchWidgets('garden')
  await store.setActiveDashboard('garden')
  expect(store.widgets.length).toBeGreaterThan(0)
  expect(reads()).toBe(before + 1)
  await store.loadWidgets('garden')
  expect(reads()).toBe(before + 2)
})

// Loading reports a failure through `error` and never rejects, so the plain await goes on even
// though the hub answers 500.
test('if the list of dashboards cannot be loaded, the known ones stay', async () => {
  hub.faults.fail('GET /dashboards', 500)
  await store.loadDashboards()
  expect(store.error).toBe('Failed to load dashboards')
  expect(store.dashboards.map(({ id }) => id)).toEqual(hub.home.dashboards.map(({ id }) => id))
})

test('an unchanged dashboard stays the same object when the list is read again, so it is not rendered again', async () => {
  const [first, second] = store.dashboards
  hub.home.dashboards.find(({ id }) => id === second!.id)!.name = 'Renamed'
  await store.loadDashboards()
  // `toBe` compares identity. `toEqual` would also accept a fresh copy with the same content, and
  // such a copy is what `reuseIfUnchanged` has to prevent.
  expect(store.dashboards[0]).toBe(first)
  expect(store.dashboards[1]!.name).toBe('Renamed')
})

// Creating a dashboard also opens it and stores its id as the one viewed last. After the deletion
// that id is no longer in the list, so `loadDashboards` falls back to the default dashboard or the
// first one. The widgets stay empty because `loadDashboards` only chooses the dashboard and leaves
// loading its widgets to the caller.
test('if the open dashboard was deleted elsewhere, another one is opened, without the old widgets', async () => {
  const { id } = await store.createDashboard('Gone')
  await store.addWidget('time', {}, { x: 1, y: 1 }, { colSpan: 1, rowSpan: 1 })
  expect(store.widgets).toHaveLength(1)
  const { dashboards } = hub.home
  dashboards.splice(
    dashboards.findIndex((one) => one.id === id),
    1,
  )
  await store.loadDashboards()
  expect([store.activeDashboardId, store.widgets]).toEqual(['home', []])
})

test('devices that are being added when the user opens another dashboard don’t land there', async () => {
  const onDashboard = async (id: string) => {
    await store.setActiveDashboard(id)
    return store.activeDashboard!
  }
  const dashboard = ref(await onDashboard('floor-plan'))
  const failures: string[] = []
  const newWidgets = useNewWidgets(dashboard, (what) => () => failures.push(what))
  // The held response keeps `addDevices` waiting at its first device. Without it, all three could
  // be added before the other dashboard is open.
  const release = hub.faults.hold('POST /dashboards/floor-plan/widgets')
  hub.journal.clear()
  const adding = newWidgets.addDevices(
    ['floor-lamp', 'television', 'desk-lamp'].map((deviceId) => ({
      deviceId,
      widgetType: 'device-icon',
    })),
  )
  // `addDevices` compares the id in this ref before each device, so the ref must change before the
  // response is released.
  dashboard.value = await onDashboard('garden')
  release()
  await adding
  expect(hub.journal.of('POST /dashboards/floor-plan/widgets')).toHaveLength(1)
  expect(hub.journal.of('POST /dashboards/garden/widgets')).toEqual([])
  // The first device was already on its way and is not counted as left. The loop stops at index 1,
  // which gives 3 - 1 = 2 of 3.
  expect(failures).toEqual(['add 2 of 3 devices'])
})

test('if the settings of a widget contain its size, they are saved once, at the end of the drag', async () => {
  await store.setActiveDashboard('home')
  // Clear the journal after opening the dashboard, so that the one GET expected below comes from
  // the resizing and not from the opening.
  hub.journal.clear()
  await Promise.all([store.resizeWidget('home-2', 3, 1), store.resizeWidget('home-2', 3, 2)])
  const puts = hub.journal.of('PUT /dashboards/widgets/home-2').map(({ body }) => body)
  // Each step of the drag sends its own size, but the settings follow only once, with the final 3
  // by 2. `compactMode` was not part of the change, so its presence shows that the other settings
  // are kept.
  expect(puts).toEqual([
    { colSpan: 3, rowSpan: 1 },
    { colSpan: 3, rowSpan: 2 },
    { widgetConfig: expect.objectContaining({ colSpan: 3, rowSpan: 2, compactMode: true }) },
  ])
  expect(hub.journal.of('GET /dashboards/home')).toHaveLength(1)
})

test('a refused change leaves the dashboard as it was', async () => {
  await store.setActiveDashboard('home')
  const before = store.widgets
  hub.faults.fail('PUT /dashboards/widgets/home-1', 409, { error: 'Somebody was faster' })
  await expect(store.updateWidget('home-1', { widgetConfig: {} })).rejects.toThrow(
    'Somebody was faster',
  )
  // The same array, not just an equal one: a refused change must not replace the list at all.
  expect(store.widgets).toBe(before)
})

test('if the hub refuses a new size, the old one is restored and a toast says why', async () => {
  await store.setActiveDashboard('home')
  const sizes = () => store.widgets.map(({ id, colSpan, rowSpan }) => ({ id, colSpan, rowSpan }))
  const before = sizes()
  hub.faults.fail('PUT /dashboards/widgets/home-1', 403, { error: 'Not yours' }, 2)
  // Both calls overlap, so the size to restore is the one from before the first call, not the 5 by
  // 1 that the second call found. `resizeWidget` doesn't reject when the hub refuses; it shows the
  // toast instead, so nothing needs to be caught here.
  await Promise.all([store.resizeWidget('home-1', 5, 1), store.resizeWidget('home-1', 5, 2)])
  expect(sizes()).toEqual(before)
  expect(lastToast()).toBe('Could not resize the widget: Not yours')
})

test('deleting a widget while its new size is being saved shows no error', async () => {
  await store.setActiveDashboard('home')
  const toasts = useToastStore().toasts.length
  // The held response keeps the resizing unfinished until the widget has been deleted. The last
  // PUT then gets a 404, which must not reach the user, because the widget is gone by their own
  // wish.
  const releaseResponse = hub.faults.hold('PUT /dashboards/widgets/home-19')
  const resizing = [store.resizeWidget('home-19', 2, 1), store.resizeWidget('home-19', 2, 2)]
  await store.deleteWidget('home-19')
  releaseResponse()
  await Promise.all(resizing)
  expect(hub.journal.of('PUT /dashboards/widgets/home-19').at(-1)?.status).toBe(404)
  expect(useToastStore().toasts).toHaveLength(toasts)
})

/**
 * Changes a widget's settings on the hub as another user would, but without an event for this
 * client.
 */
function changeAsOtherUser(id: string, settings: object) {
  const widgets = hub.home.dashboards.flatMap((board) => board.widgets)
  const widget = widgets.find((one) => one.id === id)!
  widget.widgetConfig = { ...widget.widgetConfig, ...settings }
  // Returns a function, because a later save can replace the settings, and the tests want to see
  // what is stored at the time of the call.
  return () => widget.widgetConfig
}
const configOf = (id: string) => store.widgets.find((widget) => widget.id === id)?.widgetConfig

test('a new place or size does not overwrite what another user has saved', async () => {
  await store.setActiveDashboard('home')
  const storedConfig = changeAsOtherUser('home-2', { title: 'Theirs', colSpan: 1 })
  // A change is passed as a function of the settings, not as finished settings, so it can be
  // applied to what the hub has stored now. This is how `title`, which this client has never
  // received, survives the save.
  const moving = store.changeWidgets([['home-2', (settings) => ({ ...settings, col: 5 })]])
  const resizing = store.resizeWidget('home-2', 3, 2)
  // Both changes must be visible before any response has arrived. Afterwards `colSpan` is 3 and
  // not the other user's 1, because the resizing set this very key, while `title` stays theirs.
  expect(configOf('home-2')).toMatchObject({ col: 5, colSpan: 3, rowSpan: 2 })
  await Promise.all([moving, resizing])
  expect(storedConfig()).toMatchObject({ title: 'Theirs', col: 5, colSpan: 3, rowSpan: 2 })
  expect(configOf('home-2')).toEqual(storedConfig())
})

test('a new order reads the widgets once, saves each of them, and stops when a newer order follows', async () => {
  await store.setActiveDashboard('garden')
  const ids = store.widgets.map(({ id }) => id)
  const storedConfig = changeAsOtherUser(ids[1]!, { title: 'Theirs' })
  hub.journal.clear()
  // Places count from zero here, so the widget at index 1 gets `order: 1`. The order of dashboards
  // counts from one.
  const arrange = (order: string[]) =>
    store.changeWidgets(order.map((id, place) => [id, (now) => ({ ...now, order: place })]))
  await arrange(ids)
  expect(hub.journal.entries.map(({ method }) => method)).toEqual(['GET', ...ids.map(() => 'PUT')])
  expect(storedConfig()).toMatchObject({ title: 'Theirs', order: 1 })

  const reversed = ids.toReversed()
  // The first order leaves out two widgets, so `reversed[2]` has place 0 in it, but place 2 in the
  // full order that follows at once. The newer order must win.
  await Promise.all([arrange(reversed.toSpliced(0, 2)), arrange(reversed)])
  expect(reversed.map((id) => configOf(id)?.order)).toEqual(ids.map((_, place) => place))
  // The journal was not cleared after `arrange(ids)`, which accounts for one of the two saves. The
  // two overlapping orders together add only one more.
  expect(hub.journal.of(`PUT /dashboards/widgets/${reversed[2]}`)).toHaveLength(2)
})

test('if the response to a change gets lost, the widgets are read again', async () => {
  await store.setActiveDashboard('home')
  hub.faults.lose('PUT /dashboards/widgets/home-1')
  await expect(store.updateWidget('home-1', { widgetConfig: { title: 'Kept' } })).rejects.toThrow()
  // The promise has already rejected when the widgets are read again, so the test has to poll. The
  // settings equal exactly the given object, because `updateWidget` replaces them as a whole,
  // unlike the functions passed to `changeWidgets`.
  await vi.waitFor(() => expect(configOf('home-1')).toEqual({ title: 'Kept' }))
})

test('if the hub refuses a new place, the widget goes back and the promise rejects', async () => {
  await store.setActiveDashboard('home')
  const before = store.widgets
  hub.faults.fail('PUT /dashboards/widgets/home-1', 403, { error: 'Not yours' })
  const moving = store.changeWidgets([['home-1', (settings) => ({ ...settings, col: 6 })]])
  // The new place is shown before the hub has answered. After the refusal, the very array from
  // before is back.
  expect(configOf('home-1')?.col).toBe(6)
  await expect(moving).rejects.toThrow('Not yours')
  expect(store.widgets).toBe(before)
})

/**
 * Holds back the responses to these requests until the returned function is called. The responses
 * contain the data as it is now, so later changes are missing in them.
 */
function holdResponses(...calls: [call: string, answer: object][]) {
  const answers = calls.map(([call, answer]) => {
    // With status 200, `fail` doesn't cause an error but sets a fixed answer. The clone is
    // necessary because the hub's own objects change while the answer is held back.
    hub.faults.fail(call, 200, structuredClone(answer))
    return hub.faults.hold(call)
  })
  return () => answers.forEach((answer) => answer())
}

test('changes made while the list and the widgets are being read are not undone by the older responses', async () => {
  const deletedDashboard = await store.createDashboard('Gone')
  // Creating the dashboard has opened it. Open another one, so that deleting it below doesn't also
  // switch dashboards.
  await store.setActiveDashboard('upstairs')
  const releaseResponses = holdResponses(
    ['GET /dashboards', hub.home.dashboards],
    ['GET /dashboards/upstairs', hub.home.dashboards.find(({ id }) => id === 'upstairs')!],
  )
  // Both reads have to start before the changes and stay unawaited. Their answers still contain
  // the deleted dashboard, the old name and the deleted widget, and the store must not bring these
  // back.
  const reads = [store.loadDashboards(), store.loadWidgets('upstairs')]
  await store.deleteDashboard(deletedDashboard.id)
  await store.updateDashboard('air', { name: 'Breeze' })
  await store.updateWidget('upstairs-1', { widgetConfig: { title: 'Mine' } })
  await store.deleteWidget('upstairs-2')
  hub.hub.emit('dashboard:widget:resize', { widgetId: 'upstairs-3', colSpan: 4 })
  const upstairs3 = () => store.widgets.find(({ id }) => id === 'upstairs-3')
  // The event arrives over the socket at some later time. Wait until it has been applied,
  // otherwise the older response could be released first and the test would check nothing.
  await vi.waitFor(() => expect(upstairs3()?.colSpan).toBe(4))

  releaseResponses()
  await Promise.all(reads)
  const names = store.dashboards.map(({ name }) => name)
  expect([names.includes('Gone'), names.includes('Breeze')]).toEqual([false, true])
  expect(configOf('upstairs-1')).toEqual({ title: 'Mine' })
  expect(store.widgets.some(({ id }) => id === 'upstairs-2')).toBe(false)
  expect(upstairs3()?.colSpan).toBe(4)
})

test('widgets that were requested early are requested again if they have changed since', async () => {
  await store.setActiveDashboard('upstairs')
  const upstairs = hub.home.dashboards.find(({ id }) => id === 'upstairs')!
  const releaseResponses = holdResponses(['GET /dashboards/upstairs', upstairs])
  store.prefetchWidgets('upstairs')
  await store.updateWidget('upstairs-1', { widgetConfig: { title: 'Since then' } })
  // Open the dashboard before the release, so that the early request is still pending when the
  // store decides whether to use it. Its answer was copied before the title changed.
  const opening = store.setActiveDashboard('upstairs')
  releaseResponses()
  await opening
  expect(configOf('upstairs-1')).toEqual({ title: 'Since then' })
})

test('after a reconnect the dashboard is read again', async () => {
  await store.setActiveDashboard('air')
  const reads = () => hub.journal.of('GET /dashboards/air').length
  const before = reads()
  hub.dropSockets()
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(false))
  // Nothing in this test loads the dashboard after `before` was taken, so the additional read can
  // only come from the reconnect.
  await vi.waitFor(() => expect(reads()).toBe(before + 1))
})

test('a new widget takes the given cell, or the middle of a floor plan', async () => {
  const place = (body: unknown) => (body as Record<string, object>).widget_config
  const add = async (type: string, config: object) => {
    await store.addWidget(type, { ...config }, { x: 3, y: 2 }, { colSpan: 1, rowSpan: 1 })
    return hub.journal.of(`POST /dashboards/${store.activeDashboardId}/widgets`).at(-1)!.body
  }
  await store.createDashboard('Cells')
  // The cell that was passed replaces a `col` in the settings: 9 becomes 3. Settings that have
  // nothing to do with the place, such as `format`, are sent unchanged.
  expect(await add('time', { col: 9, format: '12h' })).toEqual({
    widget_type: 'time',
    widget_config: { col: 3, row: 2, format: '12h' },
    position_x: 3,
    position_y: 2,
    col_span: 1,
    row_span: 1,
  })
  await store.createDashboard('Plan', 'floorplan')
  expect(place(await add('device-icon', {}))).toEqual({ x: 960, y: 540, w: 115, h: 115 })
  // Only missing values are filled in. The given `x` is 0 and has to stay 0, so a check for a
  // falsy value would move the widget to 960.
  expect(place(await add('device-icon', { x: 0, w: 60 }))).toEqual({ x: 0, y: 540, w: 60, h: 115 })

  // Deleting the open dashboard opens the first one in the list and, unlike `loadDashboards`,
  // loads its widgets too.
  await store.deleteDashboard(store.activeDashboardId!)
  expect(store.activeDashboardId).toBe('home')
  await vi.waitFor(() => expect(store.widgets.length).toBeGreaterThan(10))
})

test('a new order of dashboards is numbered from one, even if the hub refuses one of them', async () => {
  const ids = store.dashboards.map(({ id }) => id).reverse()
  // The first of the requests fails, which shows that `saveOrder` goes on with the others. It
  // reports the first error at the end and then reads the list again, so the store shows the order
  // that the hub really has.
  hub.faults.fail(`PUT /dashboards/${ids[0]}`, 500)
  await store.reorderDashboards(ids)
  expect(lastToast()).toContain('Could not save the order')
  expect(store.dashboards.map(({ id }) => id)).toEqual(hub.home.dashboards.map(({ id }) => id))
  const orders = ids.map((id) => hub.journal.of(`PUT /dashboards/${id}`)[0]!.body)
  expect(orders).toEqual(ids.map((_, index) => ({ sortOrder: index + 1 })))

  // The second order is set while the first one is still being saved.
  const last = ids.toReversed()
  // Both calls run before the first save begins. `saveOrder` compares the arrays by identity,
  // finds that `ids` is no longer the newest order and stops without sending a request; the second
  // save then starts after it.
  await Promise.all([store.reorderDashboards(ids), store.reorderDashboards(last)])
  expect(hub.home.dashboards.map(({ id }) => id)).toEqual(last)
  expect(store.dashboards.map(({ id }) => id)).toEqual(last)
})

test('other users see the username, or another name if there is none', () => {
  const auth = useAuthStore()
  const { user } = auth
  const nameOf = (names: object) => {
    // `names` is spread last, so each case adds its own names to the fallback. The expected order
    // is `username`, then `fullName`, then `name`.
    auth.user = { ...user!, name: 'Anna', ...names }
    return eventSender(true).username
  }
  expect(
    [{ username: 'anna', fullName: 'A. Novak' }, { fullName: 'A. Novak' }, {}].map(nameOf),
  ).toEqual(['anna', 'A. Novak', 'Anna'])
  // The auth store is shared with the other tests, so put the real user back.
  auth.user = user
})

test('changes by other users are shown at once, and after a disconnect nobody counts as editing', async () => {
  await store.setActiveDashboard('garden')
  const emitEvent = (event: string, details: object) =>
    hub.hub.emit(`dashboard:${event}`, { dashboardId: 'garden', id: 'user-2', ...details })

  emitEvent('widget:editing:start', { widgetId: 'garden-1', username: 'Milena' })
  emitEvent('widget:resize', { widgetId: 'garden-1', colSpan: 3, rowSpan: 2 })
  emitEvent('widget:delete', { widgetId: 'garden-2' })
  // The deletion was sent last. Once it is visible, the two events before it have arrived as well
  // and can be checked without waiting.
  await vi.waitFor(() => expect(store.widgets.some(({ id }) => id === 'garden-2')).toBe(false))
  expect(store.widgets[0]).toMatchObject({ id: 'garden-1', colSpan: 3, rowSpan: 2 })
  expect(store.activeEditors.get('garden-1')).toMatchObject([{ username: 'Milena' }])

  // Some hubs leave out `dashboardId`. Their events are about the open dashboard.
  hub.hub.emit('dashboard:widget:move', { widgetId: 'garden-1', positionX: 4, positionY: 1 })
  hub.hub.emit('dashboard:layout:change', { layoutConfig: { columns: 9 } })
  const layout = () => store.dashboards.find(({ id }) => id === 'garden')?.layoutConfig
  await vi.waitFor(() => expect(layout()).toEqual({ columns: 9 }))
  expect(store.widgets[0]).toMatchObject({ positionX: 4, positionY: 1 })

  // The widget is unknown here, so another user has just added it, and the list is read again.
  emitEvent('widget:update', { widgetId: 'garden-99', widgetConfig: {} })
  // One read comes from opening the dashboard, the second from the event about the unknown widget.
  await vi.waitFor(() => expect(hub.journal.of('GET /dashboards/garden')).toHaveLength(2))

  // No event has ended the editing of `garden-1`, and one sent during the interruption would be
  // missed. The map therefore has to be emptied by the store itself.
  hub.dropSockets()
  await vi.waitFor(() => expect(store.activeEditors.size).toBe(0))
})
