import type {
  Area,
  DashboardRecord,
  DashboardWidgetRecord,
  Device,
  Integration,
  Room,
  Scene,
} from '@/devices/model/types'

/** A widget's settings and its place, stored as one free object. Unknown keys are kept. */
export type WidgetConfig = Record<string, unknown>

/** What the page hands to every card and settings form. */
export interface DashboardData {
  devices: readonly Device[]
  rooms: readonly Room[]
  areas: readonly Area[]
  scenes: readonly Scene[]
  integrations: readonly Integration[]
  datapoints: Record<string, unknown[]>
}

/** What every card is given. `config` is the live stored object: a card only reads it. */
export interface CardProps {
  widget: DashboardWidgetRecord
  config: WidgetConfig
  dashboardData?: DashboardData
}

/** What every settings form is given. It exposes `localConfig`, which the editor reads on Save. */
export interface FormProps {
  config: WidgetConfig
  dashboardData?: DashboardData
}

/** What every layout is given, and what it passes on from its widgets. */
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
