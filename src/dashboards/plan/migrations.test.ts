// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useDashboardStore } from '../useDashboardStore'
import { boxOf } from './boxes'
import { runFloorPlanMigrations } from './migrations'
import { isLegacyLayoutConfig, migrateLayoutConfig } from './legacyPlans'

runHub()
beforeEach(() => signIn())

// The custom size is divided by its greatest common divisor, here 2, so 1366 × 768 becomes
// 683:384. An unknown preset has no successor: its key is dropped, and the plan then resolves to
// the default ratio.
test.each([
  [{ layoutSizePresetId: 'tablet-landscape' }, { aspectRatioPresetId: 'standard-4-3' }],
  [
    { customLayoutWidth: 1366, customLayoutHeight: 768, note: 'kept' },
    { customRatioX: 683, customRatioY: 384, note: 'kept' },
  ],
  [{ layoutSizePresetId: 'a-fridge' }, {}],
])('the old layout %j is converted to %j', (old, config) => {
  expect(migrateLayoutConfig(old)).toEqual(config)
})

test('a layout that already has an aspect ratio is left alone', () => {
  const config = { aspectRatioPresetId: 'square-1-1', layoutSizePresetId: 'tablet-portrait' }
  expect(isLegacyLayoutConfig(config)).toBe(false)
})

/** Opens a plan that is stored in an old format. */
async function openOld(configs: Record<string, unknown>[]) {
  const board = hub.home.dashboards.find(({ id }) => id === 'floor-plan')!
  // This preset stands for 1024 × 768 pixels, the base for turning pixels into percent. Its
  // successor 4:3 gives a canvas of 1920 × 1440, the base for turning percent into pixels.
  board.layoutConfig = { layoutSizePresetId: 'tablet-landscape' }
  const [widget] = board.widgets
  board.widgets = configs.map((widgetConfig, index) => ({
    ...widget!,
    id: `old-${index}`,
    widgetConfig,
  }))
  const store = useDashboardStore()
  await store.loadDashboards()
  await store.setActiveDashboard(board.id)
  // The widgets are passed as a function, so that the second pass sees what the first one has
  // stored.
  const migrate = () => runFloorPlanMigrations(store.activeDashboard!, () => store.widgets)
  return { store, migrate, configs: () => board.widgets.map(({ widgetConfig }) => widgetConfig) }
}

test('widgets placed in percent get pixels, others keep theirs, and in the end nothing is left to convert', async () => {
  const { store, migrate, configs } = await openOld([
    { xPct: 25, yPct: 50, widthPct: 10, heightPct: 10, id: 'lamp' },
    { x: 512, y: 384, width: 128 },
  ])
  await migrate()
  expect(store.activeDashboard?.layoutConfig).toEqual({ aspectRatioPresetId: 'standard-4-3' })
  // The first widget gets 25% of 1920 = 480 and 50% of 1440 = 720. The second gets 128 / 1024 =
  // 12.5% as its width and the fallback of 10% for its missing height. It then has both forms, so
  // the pass from percent to pixels skips it.
  expect(configs()).toEqual([
    { x: 480, y: 720, w: 192, h: 144, id: 'lamp' },
    { x: 512, y: 384, width: 128, xPct: 50, yPct: 50, widthPct: 12.5, heightPct: 10 },
  ])
  hub.journal.clear()
  await migrate()
  // The first run has converted the first widget from percent to pixels, so the second run adds its
  // place in percent again. The second widget (`old-1`) already has both, and isn't saved again.
  expect(hub.journal.of('PUT /dashboards/widgets/old-1')).toEqual([])
  hub.journal.clear()
  // Now both widgets have `x` and `xPct`, which neither pass treats as old, so a third run sends
  // nothing.
  await migrate()
  expect(hub.journal.entries).toEqual([])
})

test('a widget whose conversion the hub refuses is still drawn at the right place', async () => {
  const { store, migrate } = await openOld([{ xPct: 25, yPct: 50, widthPct: 10, heightPct: 10 }])
  hub.faults.fail('PUT /dashboards/widgets/old-0', 403, { error: 'Guests only look' })
  // This resolves despite the refusal, because a failed step is logged and not thrown.
  await migrate()
  const canvas = { width: 1920, height: 1440 }
  expect(boxOf(store.widgets[0]!.widgetConfig, canvas)).toEqual({ x: 480, y: 720, w: 192, h: 144 })
})

test('a widget that is moved during the conversion stays where it was put', async () => {
  const places = Array.from({ length: 6 }, (_, index) => ({ x: index * 100, y: 0 }))
  const { store, migrate, configs } = await openOld(places)
  const releases = [0, 1, 2, 3].map((index) =>
    hub.faults.hold(`PUT /dashboards/widgets/old-${index}`),
  )
  const updateWidget = vi.spyOn(store, 'updateWidget')
  const migrated = migrate()
  // Four saves may run at once, and all four are held here. So `old-5` is still waiting its turn
  // when it is moved below, and its settings are read only afterwards.
  await vi.waitFor(() => expect(updateWidget).toHaveBeenCalledTimes(4))
  await store.changeWidgets([['old-5', (settings) => ({ ...settings, x: 900 })]])
  releases.forEach((release) => release())
  await migrated
  // The `yPct` of 0 shows that the widget was converted as well, from its new place: a `y` of 0
  // counts as set and doesn't get the fallback of 50.
  expect(configs()[5]).toMatchObject({ x: 900, y: 0, yPct: 0 })
})
