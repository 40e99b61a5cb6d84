/*
 * Checks how the grid's placement form limits the numbers it stores, using a grid of 6 columns and
 * 4 rows.
 */
import { expect, test } from 'vitest'
import { normalizeDashboardWidget } from '@/devices/model/normalizers'
import { placementFormOf } from './placementForms'

const grid = { columns: 6, rows: 4 }
const formOf = (widgetConfig: object) =>
  placementFormOf(normalizeDashboardWidget({ id: 'lamp', widgetConfig }), 'grid', grid)!

test('a widget that is outside the grid can stay there', () => {
  // Each limit grows to the present value, so column 9 is kept although the grid ends at 6.
  const place = { col: 9, row: 7, colSpan: 8, rowSpan: 5 }
  const form = formOf(place)
  expect(form.toSettings(form.initialValues)).toEqual(place)
})

test('typed numbers are limited to the cells of the grid', () => {
  const form = formOf({ col: 2, row: 2 })
  // The missing `rowSpan` becomes 1, the smallest size.
  expect(form.toSettings({ col: 0, row: 9, colSpan: 99 })).toEqual({
    col: 1,
    row: 4,
    colSpan: 6,
    rowSpan: 1,
  })
})
