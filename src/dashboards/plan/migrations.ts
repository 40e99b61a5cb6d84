import { eachLimited } from '@/core/async'
import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'
import { useDashboardStore } from '../useDashboardStore'
import { resolveFloorPlanCanvas } from './canvas'
import {
  getLegacyLayoutDimensions,
  isLegacyLayoutConfig,
  isPercentPlacement,
  isPixelPlacement,
  migrateLayoutConfig,
  migrateWidgetToPercent,
  migrateWidgetToPixels,
  type WidgetPatch,
} from './legacyPlans'

/**
 * How many widgets are saved at the same time. A plan may have a hundred, and the hub has other
 * work to do.
 */
const CONCURRENT_SAVES = 4

/**
 * Converts a stored plan to the current format. If the hub refuses to save a part of the plan, that
 * part stays in the old format until the plan is opened again. Widgets that are still placed in
 * percent are drawn at the right place all the same.
 */
export async function runFloorPlanMigrations(
  { id, layoutConfig }: DashboardRecord,
  widgets: () => readonly DashboardWidgetRecord[],
): Promise<void> {
  const store = useDashboardStore()

  async function tryStep(failure: string, run: () => Promise<unknown>) {
    try {
      await run()
    } catch (error) {
      console.error(failure, error)
    }
  }
  const migrateWidgets = (
    isOld: (config: DashboardWidgetRecord['widgetConfig']) => boolean,
    patch: (widget: DashboardWidgetRecord) => WidgetPatch,
  ) => {
    const oldWidgets = () => widgets().filter(({ widgetConfig }) => isOld(widgetConfig))
    return eachLimited(oldWidgets(), CONCURRENT_SAVES, async ({ id }) => {
      // Read the widget again, because the user may have moved it in the meantime.
      const widget = oldWidgets().find((one) => one.id === id)
      if (widget) await store.updateWidget(id, patch(widget))
    })
  }

  let config = layoutConfig
  if (config && isLegacyLayoutConfig(config)) {
    const migrated = migrateLayoutConfig(config)
    await tryStep('Failed to migrate layout config:', async () => {
      await store.updateDashboard(id, { layoutConfig: migrated })
      config = migrated
    })
  }
  const oldSize = getLegacyLayoutDimensions(layoutConfig)
  await tryStep('Failed to migrate widgets:', () =>
    migrateWidgets(isPixelPlacement, (widget) => migrateWidgetToPercent(widget, oldSize)),
  )
  const canvas = resolveFloorPlanCanvas(config)
  await tryStep('Failed to migrate widgets pct→px:', () =>
    migrateWidgets(isPercentPlacement, (widget) => migrateWidgetToPixels(widget, canvas)),
  )
}
