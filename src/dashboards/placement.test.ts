import { describe, expect, test } from 'vitest'
import { drawnPlaces, findFreeDashboardSlot, placeOf } from './placement'

const widget = (widgetConfig: object = {}, record: object = {}) => ({
  positionX: 0,
  positionY: 0,
  colSpan: 1,
  rowSpan: 1,
  ...record,
  widgetConfig: widgetConfig as Record<string, unknown>,
})

test.each([
  [{ col: 3, row: 2 }, { positionX: 7 }, { col: 3, row: 2, colSpan: 1, rowSpan: 1 }],
  [{}, { positionX: 4, positionY: 5, colSpan: 2 }, { col: 4, row: 5, colSpan: 2, rowSpan: 1 }],
  [{ col: 0, colSpan: null, rowSpan: '3' }, {}, { col: 1, row: 1, colSpan: 1, rowSpan: 3 }],
  [{ col: 'left' }, {}, { col: 1, row: 1, colSpan: 1, rowSpan: 1 }],
])('settings %j over record %j', (config, record, place) => {
  expect(placeOf(widget(config, record))).toEqual(place)
})

describe('the first free place', () => {
  test('lies beside what is there', () => {
    const taken = widget({ col: 1, row: 1, colSpan: 2, rowSpan: 2 })
    expect(findFreeDashboardSlot({ layoutConfig: { columns: 12 } }, [taken])).toEqual({
      x: 3,
      y: 1,
    })
  })

  test('three devices on an empty dashboard with three columns', () => {
    const widgets: ReturnType<typeof widget>[] = []
    const slots = Array.from({ length: 3 }, () => {
      const slot = findFreeDashboardSlot({ layoutConfig: { columns: 3 } }, widgets)
      widgets.push(widget({ col: slot.x, row: slot.y }))
      return [slot.x, slot.y]
    })
    expect(slots).toEqual([
      [1, 1],
      [2, 1],
      [1, 2],
    ])
  })

  test('is the corner when nothing fits', () => {
    expect(findFreeDashboardSlot({ layoutConfig: { rows: 1 } }, [])).toEqual({ x: 1, y: 1 })
  })
})

describe('a dashboard made for a wide screen', () => {
  const wide = widget({ col: 9, row: 1, colSpan: 2 })
  const first = widget({ col: 1, row: 1 })

  test('keeps its reading order on a phone', () => {
    const places = drawnPlaces([wide, first], 4, false)
    expect([...places.keys()]).toEqual([first, wide])
    expect(places.get(first)).toEqual({ colSpan: 2, rowSpan: 1 })
    expect(places.get(wide)).toEqual({ colSpan: 4, rowSpan: 1 })
  })

  test('shows every widget within the screen while it is edited', () => {
    expect(drawnPlaces([wide], 8, true).get(wide)).toMatchObject({ col: 7, row: 1, colSpan: 2 })
  })
})
