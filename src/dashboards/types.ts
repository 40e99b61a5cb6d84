import type {
  Area,
  DashboardRecord,
  DashboardWidgetRecord,
  Device,
  Integration,
  Room,
  Scene,
} from '@/devices/model/types'

/**
 * A widget's settings and its place, stored in one object. Keys that this program doesn't know are
 * kept.
 */
export type WidgetConfig = Record<string, unknown>

/** The data of the home that every card and settings form gets as a prop. */
export interface DashboardData {
  devices: readonly Device[]
  rooms: readonly Room[]
  areas: readonly Area[]
  scenes: readonly Scene[]
  integrations: readonly Integration[]
  datapoints: Record<string, unknown[]>
}

/** Props of every card. `config` is the stored object itself: a card must not change it. */
export interface CardProps {
  widget: DashboardWidgetRecord
  config: WidgetConfig
  dashboardData?: DashboardData
}

/**
 * Props of every settings form. The form exposes `localConfig`, which `WidgetEditor` reads on Save.
 */
export interface FormProps {
  config: WidgetConfig
  dashboardData?: DashboardData
}

/** Props of every layout. Its events are `LayoutEvents`. */
export interface LayoutProps {
  dashboardId: string
  widgets: readonly DashboardWidgetRecord[]
  dashboard: DashboardRecord
  editMode: boolean
  dashboardData?: DashboardData
}

export interface LayoutEvents {
  'widget-configure': [widget: DashboardWidgetRecord]
  'widget-delete': [widgetId: string]
}

export interface ActiveEditor {
  id: string
  username: string
  widgetId: string
  timestamp: number
}

export interface ZoomState {
  scale: number
  offsetX: number
  offsetY: number
}
