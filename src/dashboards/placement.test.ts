/*
 * Checks the layout of widgets in cells, from reading a stored place and limiting the grid to
 * finding room for a new widget and drawing at several widths. The `widget` helper builds a record
 * of one cell at position 0, which `placeOf` raises to 1, so each case states only what differs
 * from that.
 */
import { describe, expect, test } from 'vitest'
import {
  gridSizeOf,
  responsivePlaces,
  placesInEditMode,
  findFreeDashboardSlot,
  placeOf,
} from './placement'

const widget = (widgetConfig: object = {}, record: object = {}) => ({
  positionX: 0,
  positionY: 0,
  colSpan: 1,
  rowSpan: 1,
  ...record,
  widgetConfig: widgetConfig as Record<string, unknown>,
})

// A setting of `null` counts as missing and gives way to the record. 0 and `left` count as set, so
// they become 1 without a look at the record.
test.each([
  [{ col: 3, row: 2 }, { positionX: 7 }, { col: 3, row: 2, colSpan: 1, rowSpan: 1 }],
  [{}, { positionX: 4, positionY: 5, colSpan: 2 }, { col: 4, row: 5, colSpan: 2, rowSpan: 1 }],
  [{ col: 0, colSpan: null, rowSpan: '3' }, {}, { col: 1, row: 1, colSpan: 1, rowSpan: 3 }],
  [{ col: 'left' }, {}, { col: 1, row: 1, colSpan: 1, rowSpan: 1 }],
])('the place comes from the settings %j, or else from the record %j', (config, record, place) => {
  expect(placeOf(widget(config, record))).toEqual(place)
})

// 0 rows give the default of 4, but -3 columns are raised to 1, because only 0 and unreadable
// values take the default.
test.each([
  [undefined, 12, 4],
  [{ columns: 6, rows: 0 }, 6, 4],
  [{ columns: -3, rows: 99_999 }, 1, 50],
  [{ columns: '8', rows: 2.5 }, 8, 2],
])(
  'a grid with the settings %j gets a valid number of columns and rows',
  (config, columns, rows) => {
    expect(gridSizeOf(config)).toEqual({ columns, rows })
  },
)

describe('the place of a new widget', () => {
  test('is beside the existing ones', () => {
    // The search needs two by two free cells. Blocks that begin in column 1 or 2 touch the widget,
    // so column 3 is the first.
    const existingWidget = widget({ col: 1, row: 1, colSpan: 2, rowSpan: 2 })
    expect(findFreeDashboardSlot({ layoutConfig: { columns: 12 } }, [existingWidget])).toEqual({
      x: 3,
      y: 1,
    })
  })

  test('is a different one for each of three devices', () => {
    const widgets: ReturnType<typeof widget>[] = []
    const slots = Array.from({ length: 3 }, () => {
      const slot = findFreeDashboardSlot({ layoutConfig: { columns: 3 } }, widgets)
      widgets.push(widget({ col: slot.x, row: slot.y }))
      return [slot.x, slot.y]
    })
    // With three columns, a block can begin only in column 1 or 2, so the third widget goes to row
    // 2.
    expect(slots).toEqual([
      [1, 1],
      [2, 1],
      [1, 2],
    ])
  })

  // The number of rows doesn't limit the search, so a full grid of 4 rows gives row 5.
  test.each([
    ['an empty dashboard with one row', { rows: 1 }, [], { x: 1, y: 1 }],
    ['a full dashboard', { columns: 6, rows: 4 }, [{ colSpan: 6, rowSpan: 4 }], { x: 1, y: 5 }],
    ['a single column', { columns: 1 }, [{}, { row: 2 }], { x: 1, y: 3 }],
  ])('on %s covers no other widget', (_, layoutConfig, configs, slot) => {
    expect(
      findFreeDashboardSlot(
        { layoutConfig },
        configs.map((config) => widget(config)),
      ),
    ).toEqual(slot)
  })
})

test('in edit mode, widgets in the same cell are shifted so that each is visible', () => {
  const widgets = [widget({ col: 2 }), widget({ col: 1 }), widget({ col: 2, colSpan: 2 })]
  expect([...placesInEditMode(widgets).values()].map(({ below }) => below)).toEqual([0, 0, 1])
})

describe('the grid', () => {
  const card = widget({ col: 5, row: 1, colSpan: 2 })
  const tile = widget({ col: 1, row: 1 })
  const draw = (width: number, shown = 6) =>
    responsivePlaces([card, tile], {
      columns: 6,
      visibleColumns: shown,
      isWide: false,
      width,
      gap: 12,
    })

  test('shows widgets at their stored places if the screen is wide enough', () => {
    const { columns, places } = draw(900)
    expect(columns).toBe(6)
    expect([...places]).toEqual([
      [card, { col: 5, row: 1, colSpan: 2, rowSpan: 1 }],
      [tile, { col: 1, row: 1, colSpan: 1, rowSpan: 1 }],
    ])
  })

  // On the phone, the card ends in column 6 of 4. On the tablet, a tile would be 528 / 6 - 12 = 76
  // pixels wide, less than 96. The new columns are 370 / 142 and 528 / 142, rounded down.
  test.each([
    ['phone', 358, 4, 2],
    ['tablet held upright', 516, 6, 3],
  ])(
    'on a %s has fewer columns, with the widgets in their order',
    (_, width, shown, expectedColumns) => {
      const { columns: fewer, places } = draw(width, shown)
      expect(fewer).toBe(expectedColumns)
      expect([...places]).toEqual([
        [tile, { colSpan: 1, rowSpan: 1 }],
        [card, { colSpan: 2, rowSpan: 1 }],
      ])
    },
  )

  test('on a tablet keeps its twelve columns, and only moves widgets that are outside them', () => {
    const widgets = [
      widget({ col: 12, row: 1 }),
      widget({ col: 11, row: 2, colSpan: 3, rowSpan: 2 }),
      widget({ col: 14, row: 1, colSpan: 20 }),
      widget({ col: 13, row: 1, colSpan: 2 }),
    ]
    const grid = { columns: 12, visibleColumns: 12, isWide: true, width: 720, gap: 16 }
    const { columns, places } = responsivePlaces(widgets, grid)
    expect(columns).toBe(12)
    // The first two widgets end above row 4, so the others begin there. The one from column 13
    // comes first, and the one from column 14, cut to 12 columns, no longer fits beside it and
    // takes row 5.
    expect(widgets.map((item) => places.get(item))).toEqual([
      { col: 12, row: 1, colSpan: 1, rowSpan: 1 },
      { col: 11, row: 2, colSpan: 2, rowSpan: 2 },
      { col: 1, row: 5, colSpan: 12, rowSpan: 1 },
      { col: 1, row: 4, colSpan: 2, rowSpan: 1 },
    ])
  })
})
