import { parseRecords } from '@/core/parseRecords'
import type { PanelPage, PanelWidget } from './types'

export const parseWidgets = (answer: unknown): PanelWidget[] =>
  parseRecords<PanelWidget>(answer, 'id', {
    widgetConfig: {},
    col: 1,
    row: 1,
    colSpan: 1,
    rowSpan: 1,
  })

export const parsePages = (answer: unknown): PanelPage[] =>
  parseRecords<PanelPage>(answer, 'id', { name: '', sortOrder: 0, widgets: [] }).map((page) => ({
    ...page,
    widgets: parseWidgets(page.widgets),
  }))
