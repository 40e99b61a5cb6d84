import { defineAsyncComponent, type Component } from 'vue'
import type { DashboardRecord } from '@/devices/model/types'
import ColumnLayout from './layouts/ColumnLayout.vue'
import GridLayout from './layouts/GridLayout.vue'

const layouts: Record<string, Component> = {
  grid: GridLayout,
  column: ColumnLayout,
  bim: defineAsyncComponent(() => import('./model/BimLayout.vue')),
  floorplan: defineAsyncComponent(() => import('./plan/FloorPlanLayout.vue')),
}

/** Returns the component that lays out a dashboard's widgets. Its props are `LayoutProps`. */
export const layoutOf = (dashboard: DashboardRecord | null | undefined): Component | undefined =>
  layouts[dashboard?.layoutType ?? '']
