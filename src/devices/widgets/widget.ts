import type { Device } from '@/devices/model/types'

export type WidgetMode = 'icon' | 'button' | 'grid' | 'control'

/** What every device widget is given. It draws nothing in a mode that it doesn't know. */
export interface WidgetProps {
  device: Device
  mode?: WidgetMode
  /** The pin's size, in icon mode only. */
  size?: 'sm' | 'md' | 'lg'
  /** In icon mode the pin fills its container. */
  fluid?: boolean
  /** `full` labels with the long name; anything else with the short one, as the room is known. */
  displayMode?: string
  /** In grid mode some widgets draw a wide tile from two columns on. */
  colSpan?: number
  rowSpan?: number
}

/** What a widget may tell its host. Widgets switch their device themselves. */
export interface WidgetEvents {
  'open-control-modal': []
  toggle: []
  'view-stream': []
  'value-update': [valueKey: unknown, value: unknown]
}

/** How a tile calls for help: by a spreading ring, or by blinking as a whole. */
export type TileAlert = 'ring' | 'blink'

/** The name that chooses a device's widget. */
export function widgetKind(
  device: Pick<Device, 'deviceControl' | 'deviceType'> & { controlType?: string },
): string {
  const kind = (
    device.deviceControl ||
    device.controlType ||
    device.deviceType ||
    'generic'
  ).toLowerCase()
  if (kind.startsWith('light_')) return 'light'
  if (kind.startsWith('shade_')) return 'cover'
  return kind
}

export const widgetName = ({ device, displayMode }: WidgetProps): string =>
  (displayMode !== 'full' && device.shortName) || device.deviceName

/** Where devices say whether they are on: under all keys by which `onOff` switches them. */
export const powerKeys = ['power', 'on_off', 'state', 'onoff', 'switch']

/** How devices say that they are on. */
export const isOn = (value: unknown): boolean => value === true || value === 1 || value === 'on'
