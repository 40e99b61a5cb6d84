import type { InjectionKey } from 'vue'
import type { Device } from '@/devices/model/types'

export type WidgetMode = 'icon' | 'button' | 'grid' | 'control'

/** The props of every device widget. A widget shows nothing in a mode that it doesn't support. */
export interface WidgetProps {
  device: Device
  mode?: WidgetMode
  /** The pin's size, in icon mode only. */
  size?: 'sm' | 'md' | 'lg'
  /** In icon mode the pin fills its container. */
  fluid?: boolean
  /**
   * `full` shows the device's full name. Otherwise its short name is used, for places where the
   * room is already known.
   */
  displayMode?: string
  /**
   * The width of a grid cell in columns. Some widgets show controls in a cell that is at least two
   * columns wide.
   */
  colSpan?: number
  rowSpan?: number
}

/**
 * The events that a parent can listen for. The parent doesn't have to switch the device, because
 * widgets do that themselves.
 */
export interface WidgetEvents {
  'open-control-modal': []
  toggle: []
  'view-stream': []
  'value-update': [valueKey: unknown, value: unknown]
}

/**
 * True for controls on a card. A card is lower than a dialog, and the user can't scroll it on every
 * screen.
 */
export const ON_CARD: InjectionKey<boolean> = Symbol('onCard')

/** How a tile signals an alarm: with a ring that spreads around it, or by blinking. */
export type TileAlert = 'ring' | 'blink'

/** Returns the class under which `widgetRegistry.ts` lists the device's widget. */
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

/**
 * The keys under which devices report whether they are on. The property `onOff` sets the same keys
 * (see `devicePropertyAliases`).
 */
export const powerKeys = ['power', 'on_off', 'state', 'onoff', 'switch']

/** Depending on its integration, a device that is on reports `true`, 1 or `on`. */
export const isOn = (value: unknown): boolean => value === true || value === 1 || value === 'on'
