/*
 * Fills a panel page from the home's scenes and devices without storing anything: the caller gets
 * new widgets with fresh ids.
 */
import { randomUUID } from 'node:crypto'
import type { PanelPage, PanelWidget } from '@/panel/types'
import type { Home } from '../home/home'

/**
 * Devices of other types get no button.
 */
const BUTTONS = ['light', 'switch', 'cover', 'shade_tilt', 'lock', 'fan', 'strike_lock']

/**
 * Returns widgets for a page of a wall panel: time and weather first, then the scenes and devices
 * of a room.
 */
export function autoBuild(home: Home, page: PanelPage, roomId: string | null): PanelWidget[] {
  // A page without a grid counts as 4 by 4. The first row is reserved, which leaves 4 * 3 = 12
  // cells; scenes come first, so devices are cut off first.
  const { columns, rows } = page.gridConfig ?? { columns: 4, rows: 4 }
  // Without a room, everything matches.
  const inRoom = (item: { roomId?: string | null }) => !roomId || item.roomId === roomId
  const cells = [
    ...home.scenes.filter(inRoom).map(({ id }) => ['scene', { sceneId: id }] as const),
    ...home.devices
      .filter((device) => inRoom(device) && BUTTONS.includes(device.deviceType ?? ''))
      .map(({ id }) => ['device-button', { deviceId: id }] as const),
  ].slice(0, columns * (rows - 1))

  const widget = (
    widgetType: PanelWidget['widgetType'],
    widgetConfig: Record<string, unknown>,
    place: Pick<PanelWidget, 'col' | 'row' | 'colSpan'>,
    sortOrder: number,
  ): PanelWidget => ({
    id: randomUUID(),
    pageId: page.id,
    widgetType,
    widgetConfig,
    rowSpan: 1,
    sortOrder,
    ...place,
  })
  // With five columns, both widgets are two wide and the last column stays empty.
  const halfWidth = Math.max(1, Math.floor(columns / 2))
  return [
    widget('time', {}, { col: 1, row: 1, colSpan: halfWidth }, 0),
    ...(columns > 1
      ? [widget('weather', {}, { col: halfWidth + 1, row: 1, colSpan: halfWidth }, 1)]
      : []),
    ...cells.map(([type, config], index) => {
      // Columns and rows count from 1. In four columns, index 5 lands in column 2, row 3.
      const place = { col: (index % columns) + 1, row: Math.floor(index / columns) + 2, colSpan: 1 }
      return widget(type, config, place, index + 2)
    }),
  ]
}
