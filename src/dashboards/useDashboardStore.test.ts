// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { useToastStore } from '@/shell/useToastStore'
import { useDashboardStore } from './useDashboardStore'

let store: ReturnType<typeof useDashboardStore>

const lastToast = () => useToastStore().toasts.at(-1)?.message

runHub()
beforeAll(() => {
  store = useDashboardStore()
})
beforeEach(async () => {
  await signIn()
  await store.loadDashboards()
})

test('another dashboard clears the widgets at once, and a late answer is dropped', async () => {
  await store.setActiveDashboard('home')
  expect(store.widgets.length).toBeGreaterThan(10)

  hub.faults.delay('GET /dashboards/upstairs', 150)
  const upstairs = store.setActiveDashboard('upstairs')
  expect(store.widgets).toEqual([])
  await store.setActiveDashboard('garden')
  await upstairs
  expect(store.widgets.every(({ dashboardId }) => dashboardId === 'garden')).toBe(true)
})

test('widgets that were asked for early are taken, but only once', async () => {
  const reads = () => hub.journal.of('GET /dashboards/garden').length
  const before = reads()
  store.expectWidgets('garden')
  await store.setActiveDashboard('garden')
  expect(store.widgets.length).toBeGreaterThan(0)
  expect(reads()).toBe(before + 1)
  await store.loadWidgets('garden')
  expect(reads()).toBe(before + 2)
})

test('a list that could not be read is no empty one', async () => {
  hub.faults.fail('GET /dashboards', 500)
  await store.loadDashboards()
  expect(store.error).toBe('Failed to load dashboards')
  expect(store.dashboards.map(({ id }) => id)).toEqual(hub.home.dashboards.map(({ id }) => id))
})

test('a widget is resized in its settings, too, when they hold a size', async () => {
  await store.setActiveDashboard('home')
  await Promise.all([store.resizeWidget('home-2', 3, 1), store.resizeWidget('home-2', 3, 2)])
  const puts = hub.journal.of('PUT /dashboards/widgets/home-2').map(({ body }) => body)
  expect(puts).toEqual([
    { colSpan: 3, rowSpan: 1 },
    { widgetConfig: expect.objectContaining({ colSpan: 3, rowSpan: 1 }) },
    { colSpan: 3, rowSpan: 2 },
    { widgetConfig: expect.objectContaining({ colSpan: 3, rowSpan: 2, compactMode: true }) },
  ])
})

test('a refused change leaves the dashboard as it was', async () => {
  await store.setActiveDashboard('home')
  const before = store.widgets
  hub.faults.fail('PUT /dashboards/widgets/home-1', 409, { error: 'Somebody was faster' })
  await expect(store.updateWidget('home-1', { widgetConfig: {} })).rejects.toThrow(
    'Somebody was faster',
  )
  expect(store.widgets).toBe(before)
})

test('a refused size is told, and goes back', async () => {
  await store.setActiveDashboard('home')
  const sizes = () => store.widgets.map(({ id, colSpan, rowSpan }) => ({ id, colSpan, rowSpan }))
  const before = sizes()
  hub.faults.fail('PUT /dashboards/widgets/home-1', 403, { error: 'Not yours' }, 2)
  await Promise.all([store.resizeWidget('home-1', 5, 1), store.resizeWidget('home-1', 5, 2)])
  expect(sizes()).toEqual(before)
  expect(lastToast()).toBe('Could not resize the widget: Not yours')
})

test('after a broken line the dashboard is joined and read again', async () => {
  await store.setActiveDashboard('air')
  const reads = () => hub.journal.of('GET /dashboards/air').length
  const before = reads()
  hub.dropSockets()
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(false))
  await vi.waitFor(() => expect(reads()).toBe(before + 1))
})

test('a new widget takes the given cell, or the middle of a floor plan', async () => {
  const place = (body: unknown) => (body as Record<string, object>).widget_config
  const add = async (type: string, config: object) => {
    await store.addWidget(type, { ...config }, { x: 3, y: 2 }, { colSpan: 1, rowSpan: 1 })
    return hub.journal.of(`POST /dashboards/${store.activeDashboardId}/widgets`).at(-1)!.body
  }
  await store.createDashboard('Cells')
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
  expect(place(await add('device-icon', { x: 0, w: 60 }))).toEqual({ x: 0, y: 540, w: 60, h: 115 })

  await store.deleteDashboard(store.activeDashboardId!)
  expect(store.activeDashboardId).toBe('home')
  await vi.waitFor(() => expect(store.widgets.length).toBeGreaterThan(10))
})

test('a new order is numbered from one, past a refusal', async () => {
  const ids = store.dashboards.map(({ id }) => id).reverse()
  hub.faults.fail(`PUT /dashboards/${ids[0]}`, 500)
  await store.reorderDashboards(ids)
  expect(lastToast()).toContain('Could not save the order')
  expect(store.dashboards.map(({ id }) => id)).toEqual(hub.home.dashboards.map(({ id }) => id))
  const orders = ids.map((id) => hub.journal.of(`PUT /dashboards/${id}`)[0]!.body)
  expect(orders).toEqual(ids.map((_, index) => ({ sortOrder: index + 1 })))
  await store.reorderDashboards(ids.reverse())
})

test('what others do shows, as long as they are there', async () => {
  await store.setActiveDashboard('garden')
  const tell = (event: string, details: object) =>
    hub.hub.emit(`dashboard:${event}`, { dashboardId: 'garden', id: 'user-2', ...details })

  tell('widget:editing:start', { widgetId: 'garden-1', username: 'Milena' })
  tell('widget:resize', { widgetId: 'garden-1', colSpan: 3, rowSpan: 2 })
  tell('widget:delete', { widgetId: 'garden-2' })
  await vi.waitFor(() => expect(store.widgets.some(({ id }) => id === 'garden-2')).toBe(false))
  expect(store.widgets[0]).toMatchObject({ id: 'garden-1', colSpan: 3, rowSpan: 2 })
  expect(store.activeEditors.get('garden-1')).toMatchObject([{ username: 'Milena' }])

  // Some hubs leave out which dashboard is meant.
  hub.hub.emit('dashboard:widget:move', { widgetId: 'garden-1', positionX: 4, positionY: 1 })
  hub.hub.emit('dashboard:layout:change', { layoutConfig: { columns: 9 } })
  const layout = () => store.dashboards.find(({ id }) => id === 'garden')?.layoutConfig
  await vi.waitFor(() => expect(layout()).toEqual({ columns: 9 }))
  expect(store.widgets[0]).toMatchObject({ positionX: 4, positionY: 1 })

  // Not known here, so it was added there.
  tell('widget:update', { widgetId: 'garden-99', widgetConfig: {} })
  await vi.waitFor(() => expect(hub.journal.of('GET /dashboards/garden')).toHaveLength(2))

  hub.dropSockets()
  await vi.waitFor(() => expect(store.activeEditors.size).toBe(0))
})
