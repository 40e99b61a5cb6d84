import type { PanelWidget, PanelWidgetType } from '../types'

export interface PaletteEntry {
  type: PanelWidgetType
  label: string
  description: string
  icon: string
  /** The columns and rows of a new widget. */
  size: [number, number]
  maxSize: [number, number]
  /** What the user has to choose before the widget can be added. */
  needs?: 'device' | 'scene'
}

export const panelWidgetPalette: PaletteEntry[] = [
  {
    type: 'device-button',
    label: 'Device Button',
    description: 'Single device toggle button',
    icon: 'toggle_on',
    size: [1, 1],
    maxSize: [1, 1],
    needs: 'device',
  },
  {
    type: 'scene',
    label: 'Scene',
    description: 'Button to activate a scene',
    icon: 'auto_awesome',
    size: [1, 1],
    maxSize: [2, 1],
    needs: 'scene',
  },
  {
    type: 'time',
    label: 'Time & Date',
    description: 'Current time and date',
    icon: 'schedule',
    size: [1, 1],
    maxSize: [2, 1],
  },
  {
    type: 'weather',
    label: 'Weather',
    description: 'Current weather conditions',
    icon: 'cloud',
    size: [2, 1],
    maxSize: [3, 2],
  },
]

/**
 * Returns a type's entry in the list of new widgets. A type such as `camera` has none, because it
 * can't be added in this editor, but pages can still have such widgets.
 */
export const paletteEntryOf = (type: string) =>
  panelWidgetPalette.find((entry) => entry.type === type)

export const panelWidgetLabel = (type: string) => paletteEntryOf(type)?.label ?? type

export interface WidgetAddRequest {
  widgetType: PanelWidgetType
  colSpan: number
  rowSpan: number
  widgetConfig: NonNullable<PanelWidget['widgetConfig']>
}
