import { fillDefaults } from '@/core/parseRecords'
import type { PanelPage, PanelWidget } from '../types'

export interface PanelGrid {
  columns: number
  rows: number
  /** The space between the cells and around them, in pixels. */
  gap: number
}

const defaultGrid: PanelGrid = { columns: 4, rows: 4, gap: 8 }

export const gridOf = ({ gridConfig }: Pick<PanelPage, 'gridConfig'>): PanelGrid =>
  fillDefaults({ ...defaultGrid, ...gridConfig }, defaultGrid)

export const cellStyle = ({
  col,
  row,
  colSpan = 1,
  rowSpan = 1,
}: Pick<PanelWidget, 'col' | 'row' | 'colSpan' | 'rowSpan'>) => ({
  gridColumn: `${col} / span ${colSpan}`,
  gridRow: `${row} / span ${rowSpan}`,
})
