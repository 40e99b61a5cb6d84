/*
 * Checks the plan's geometry with worked numbers, from the canvas size that the settings give to
 * the boxes that are moved, resized and placed on it. The box tests share one 16:9 canvas, and the
 * placement test passes undefined settings, which resolve to the same size.
 */
import { expect, test } from 'vitest'
import { boxOf, cornerAt, moveBoxes, resizeBox } from './boxes'
import { ratioOfPicture, resolveFloorPlanCanvas } from './canvas'
import { freePlanPlace } from './freePlanPlace'

const canvas = { width: 1920, height: 1080 }

// 21:9 gives 1920 / 2.333, rounded to 823. 3:0 divides to Infinity, which is rejected, so it falls
// back to 16:9 just as an unknown preset does.
test.each([
  [{ aspectRatioPresetId: 'portrait-9-16' }, 1080, 1920],
  [{ customRatioX: 21, customRatioY: 9 }, 1920, 823],
  [{ customRatioX: 1, customRatioY: 2 }, 960, 1920],
  [{ customRatioX: 3, customRatioY: 0 }, 1920, 1080],
  [{ aspectRatioPresetId: 'panorama' }, 1920, 1080],
  [undefined, 1920, 1080],
])('a plan with the settings %j has a canvas of %i × %i pixels', (config, width, height) => {
  expect(resolveFloorPlanCanvas(config)).toMatchObject({ width, height })
})

test('a widget without a place stands in the middle', () => {
  expect(boxOf(undefined, canvas)).toEqual({ x: 960, y: 540, w: 115, h: 115 })
  // Zero is a real position and is kept, while 'left' becomes NaN and falls back to the middle.
  expect(boxOf({ x: 0, y: 'left', w: 200 }, canvas)).toEqual({ x: 0, y: 540, w: 200, h: 115 })
})

test('a group of widgets moves together on the raster, or not at all', () => {
  const group = new Map([
    ['one', { x: 463, y: 20, w: 100, h: 100 }],
    ['other', { x: 700, y: 300, w: 100, h: 100 }],
  ])
  const places = (dx: number, dy: number) =>
    [...(moveBoxes(group, dx, dy, canvas)?.values() ?? [])].map(({ x, y }) => [x, y])
  expect(places(-3, 40)).toEqual([
    [460, 60],
    [700, 340],
  ])
  expect(places(0, -30)).toEqual([])
  // The second box would end at 700 + 1130 + 100 = 1930, past 1920, so the first one stays too.
  expect(places(1130, 0)).toEqual([])
  // A widget that is dragged past an edge still moves along that edge.
  expect(cornerAt(-80, 404, canvas)).toEqual({ x: 0, y: 400 })
})

test.each([
  ['w', -80, 0, { w: 200, h: 90 }],
  ['se', 33, 500, { w: 150, h: 590 }],
  ['n', 0, 400, { w: 120, h: 30 }],
  ['e', 5000, 0, { w: 1920, h: 90 }],
] as const)(
  'dragging the handle %s by %i, %i resizes a widget within its limits',
  (direction, dx, dy, size) => {
    expect(resizeBox({ w: 120, h: 90 }, direction, dx, dy, canvas)).toEqual(size)
  },
)

test('new widgets are placed beside the existing ones', () => {
  const widgets: Parameters<typeof freePlanPlace>[1][number][] = []
  const place = (type: string) => {
    const at = freePlanPlace(type, widgets, undefined)
    widgets.push({ widgetType: type, widgetConfig: at } as unknown as (typeof widgets)[number])
    return [at.x, at.y]
  }
  // The order matters, because each call adds its widget to the list. The second icon finds 960
  // taken and steps by 115 + 10 to 1085.
  expect([place('time'), place('device-icon'), place('device-icon')]).toEqual([
    [100, 100],
    [960, 540],
    [1085, 540],
  ])
  expect(freePlanPlace('device-list', [], undefined)).toEqual({ x: 100, y: 100 })
})

test.each([
  [1200, 1800, 2, 3],
  [1920, 1080, 16, 9],
  [3508, 2480, 17, 12],
  [200, 9000, 1, 32],
])(
  'a picture of %s × %s pixels has the aspect ratio %s : %s',
  (width, height, customRatioX, customRatioY) => {
    expect(ratioOfPicture({ width, height })).toEqual({ customRatioX, customRatioY })
  },
)
