/*
 * Describes the furniture and the garden as named things made of coloured bodies, mostly plain
 * boxes. The lists are built once, when the module loads, by small helpers that turn boxes and
 * outlines into bodies. Positions are in metres, with x pointing east, y north and the third
 * number up. The board uses `LAWN` as the origin of its coordinates and `TREE_LAYER` to hide the
 * trees, so both matter beyond the shapes drawn here.
 */
import { boxBody, roundOutline, type Body, type Box } from './shapes'
import type { Thing } from './writeModel'

/**
 * One colour and all the boxes that have it. A box gives its west, south and lower edge, then its
 * width, depth and height. The coffee table's base starts at 0 and is 0.3 high, and its top starts
 * at 0.3.
 */
type Part = readonly [colour: string, ...boxes: Box[]]

/**
 * Each box becomes a body of its own, so a piece with several colours is still a single thing with
 * one name.
 */
const furniturePiece = (name: string, ...parts: Part[]): Thing => ({
  type: 'FURNITURE',
  name,
  bodies: parts.flatMap(([colour, ...boxes]) => boxes.map((box) => boxBody(box, colour))),
})

const WOOD = '#a57a52'
const WHITE = '#f4f3f0'
const DARK = '#3f4347'
const SAGE = '#8fa58f'
const BLUE = '#6d8ba3'
const SAND = '#dccbb2'
const CLAY = '#c27d5f'
const STEEL = '#b9bfc3'
const LINEN = '#eee6d8'

/**
 * `x` and `y` are the south-west corner of the seat, and `back` is the side with the backrest. The
 * heights build on each other: the base reaches 0.42, the seat 0.48, and the backrest starts
 * there. At the north side, the backrest begins at 0.39 and is 0.05 deep, so it ends flush with
 * the seat at 0.44.
 */
const chair = (x: number, y: number, back: 'north' | 'south'): Thing =>
  furniturePiece(
    'Chair',
    [
      CLAY,
      [x, y, 0.42, 0.44, 0.44, 0.06],
      [x, back === 'north' ? y + 0.39 : y, 0.48, 0.44, 0.05, 0.42],
    ],
    [WOOD, [x + 0.05, y + 0.05, 0, 0.34, 0.34, 0.42]],
  )

/**
 * Heights count from the floor of the respective storey, so the bed upstairs also starts at 0.
 * Plan positions are the same for both storeys. The railing is the one piece that replaces the
 * type given by `furniturePiece`; its twelve posts stand 0.3 apart and end at 0.85, where the
 * handrail begins.
 */
export const furniture = {
  groundFloor: [
    furniturePiece(
      'Sofa',
      [SAGE, [0.5, 4.3, 0.12, 3, 0.95, 0.33], [0.5, 4.3, 0.45, 3, 0.25, 0.38]],
      [SAGE, [0.5, 5.25, 0.12, 0.95, 1, 0.33], [0.3, 4.3, 0.12, 0.2, 1.95, 0.5]],
      [SAND, [2.6, 4.6, 0.45, 0.5, 0.18, 0.4]],
    ),
    furniturePiece('Carpet', [LINEN, [1.2, 5.1, 0.02, 3, 2.2, 0.015]]),
    furniturePiece('Coffee Table', [
      WOOD,
      [2, 5.8, 0.3, 1.2, 0.7, 0.06],
      [2.1, 5.9, 0, 1, 0.5, 0.3],
    ]),
    furniturePiece(
      'Television',
      [WOOD, [1.6, 7.75, 0.1, 2.2, 0.4, 0.4]],
      [DARK, [1.95, 7.95, 0.6, 1.5, 0.06, 0.85]],
    ),
    furniturePiece(
      'Bookshelf',
      [WOOD, [5.16, 6.3, 0, 0.35, 1.9, 2.1]],
      [CLAY, [5.12, 6.4, 1.1, 0.05, 0.7, 0.25]],
      [BLUE, [5.12, 7.3, 1.55, 0.05, 0.6, 0.25]],
    ),
    furniturePiece(
      'Kitchen Counter',
      [WHITE, [7, 7.85, 0, 2.85, 0.6, 0.86], [9.25, 5.6, 0, 0.6, 2.25, 0.86]],
      [DARK, [7, 7.83, 0.86, 2.85, 0.62, 0.04], [9.23, 5.6, 0.86, 0.62, 2.25, 0.04]],
    ),
    furniturePiece('Fridge', [STEEL, [6.2, 7.8, 0, 0.75, 0.65, 2]]),
    furniturePiece(
      'Kitchen Island',
      [SAGE, [6.7, 6, 0, 1.7, 0.8, 0.88]],
      [WOOD, [6.6, 5.9, 0.88, 1.9, 1, 0.05]],
    ),
    furniturePiece('Dining Table', [
      WOOD,
      [6.7, 1.9, 0.7, 2.2, 1, 0.06],
      [6.9, 2.1, 0, 0.1, 0.6, 0.7],
      [8.6, 2.1, 0, 0.1, 0.6, 0.7],
    ]),
    ...[6.85, 7.58, 8.3].flatMap((x) => [chair(x, 1.35, 'south'), chair(x, 3, 'north')]),
    furniturePiece('Sideboard', [WHITE, [9.35, 3.1, 0, 0.45, 1.5, 0.8]]),
    furniturePiece('Bench', [WOOD, [3.1, 0.3, 0, 0.4, 1.3, 0.45]]),
    furniturePiece(
      'Washing Machine',
      [WHITE, [3.75, 0.2, 0, 0.62, 0.62, 0.86]],
      [DARK, [3.9, 0.82, 0.3, 0.32, 0.01, 0.32]],
    ),
    furniturePiece(
      'Tumble Dryer',
      [WHITE, [4.42, 0.2, 0, 0.62, 0.62, 0.86]],
      [DARK, [4.57, 0.82, 0.3, 0.32, 0.01, 0.32]],
    ),
    furniturePiece('Heat Pump', [STEEL, [4.9, 1.4, 0, 0.6, 0.7, 1.9]]),
    furniturePiece(
      'Car',
      [BLUE, [11, 0.3, 0.32, 1.8, 4.2, 0.55]],
      ['#2f3b44', [11.12, 1.2, 0.87, 1.56, 2.2, 0.5]],
      [DARK, [10.95, 0.9, 0, 0.22, 0.65, 0.65], [12.63, 0.9, 0, 0.22, 0.65, 0.65]],
      [DARK, [10.95, 3.3, 0, 0.22, 0.65, 0.65], [12.63, 3.3, 0, 0.22, 0.65, 0.65]],
    ),
  ],
  upperFloor: [
    furniturePiece(
      'Bed',
      [WOOD, [1.9, 6.25, 0, 1.9, 2.2, 0.3], [1.9, 8.35, 0.3, 1.9, 0.1, 0.75]],
      [LINEN, [1.95, 6.3, 0.3, 1.8, 2.05, 0.22]],
      [BLUE, [1.93, 6.28, 0.52, 1.84, 1.3, 0.05]],
      [WHITE, [2.05, 7.75, 0.52, 0.7, 0.45, 0.12], [2.95, 7.75, 0.52, 0.7, 0.45, 0.12]],
    ),
    furniturePiece('Bedside Tables', [
      WOOD,
      [1.35, 7.95, 0, 0.45, 0.4, 0.5],
      [3.9, 7.95, 0, 0.45, 0.4, 0.5],
    ]),
    furniturePiece('Wardrobe', [WHITE, [4.9, 4.3, 0, 0.6, 2.6, 2.2]]),
    furniturePiece(
      'Cot',
      [
        WHITE,
        [5.9, 7.2, 0, 1.4, 0.7, 0.35],
        [5.9, 7.85, 0, 1.4, 0.05, 0.8],
        [5.85, 7.2, 0, 0.05, 0.7, 0.8],
      ],
      [CLAY, [5.95, 7.25, 0.35, 1.3, 0.6, 0.08]],
    ),
    furniturePiece('Play Rug', [SAND, [7, 5.2, 0.02, 1.9, 1.6, 0.015]]),
    furniturePiece('Toy Shelf', [SAGE, [9.45, 4.2, 0, 0.35, 1.5, 0.9]]),
    furniturePiece(
      'Bathtub',
      [WHITE, [3.75, 0.25, 0, 1.75, 0.75, 0.55]],
      ['#cfe3ea', [3.85, 0.35, 0.55, 1.55, 0.55, 0.01]],
    ),
    furniturePiece(
      'Washbasin',
      [WOOD, [6.2, 0.9, 0.4, 0.5, 1, 0.4]],
      [WHITE, [6.2, 0.9, 0.8, 0.5, 1, 0.08]],
    ),
    furniturePiece('Toilet', [WHITE, [6.15, 2.05, 0, 0.55, 0.38, 0.42]]),
    furniturePiece(
      'Desk',
      [
        WOOD,
        [7.6, 0.25, 0.7, 1.7, 0.75, 0.05],
        [7.65, 0.3, 0, 0.06, 0.6, 0.7],
        [9.18, 0.3, 0, 0.06, 0.6, 0.7],
      ],
      [DARK, [8, 0.35, 0.85, 0.85, 0.05, 0.5]],
    ),
    furniturePiece('Office Chair', [
      DARK,
      [8.2, 1.15, 0.42, 0.5, 0.5, 0.08],
      [8.2, 1.6, 0.5, 0.5, 0.06, 0.55],
      [8.4, 1.35, 0, 0.1, 0.1, 0.42],
    ]),
    {
      ...furniturePiece(
        'Railing',
        ['#55504b', [1.17, 0.3, 0.85, 0.05, 3.4, 0.05]],
        [
          '#55504b',
          ...Array.from({ length: 12 }, (_, index): Box => [
            1.18,
            0.32 + index * 0.3,
            0,
            0.03,
            0.03,
            0.85,
          ]),
        ],
      ),
      type: 'RAILING' as const,
    },
  ],
}

/**
 * Takes finished bodies instead of colours and boxes, so one element can combine several bodies
 * with different colours, as the paths do.
 */
const gardenElement = (name: string, ...bodies: Body[]): Thing => ({
  type: 'GEOGRAPHICELEMENT',
  name,
  bodies,
})

/**
 * The IFC type for elements without a type of their own. Here only the trees have it, so a
 * viewpoint that looks into the house can hide the trees by hiding this type.
 */
export const TREE_LAYER = 'BUILDINGELEMENTPROXY'

/**
 * `x` and `y` are the middle of the trunk. `size` scales the crown's heights and radii as well as
 * the thickness of the trunk.
 */
function tree(x: number, y: number, size: number): Thing {
  // Pairs of height and radius for a tree of size 1. Each pair starts a layer that reaches up to
  // the height of the next pair, so the last one only marks the top and needs no radius. With size
  // 1.3, the lowest layer starts at 1.3, has a radius of 0.78 and is (1.3 - 1) * 1.3 = 0.39 high.
  const crown = [
    [1, 0.6],
    [1.3, 0.85],
    [1.9, 0.7],
    [2.4, 0.42],
    [2.7, 0],
  ] as const
  // The trunk starts at the lawn, 0.2 below zero, and is `size + 0.2` long, so it ends at `size`,
  // exactly where the crown begins. If `LAWN.top` changes, the 0.2 has to change with it.
  const bodies: Body[] = [
    {
      outline: roundOutline(x, y, 0.1 * size, 8),
      from: LAWN.top,
      length: size + 0.2,
      colour: '#7d6450',
    },
    ...crown.slice(0, -1).map(([from, radius], index) => ({
      outline: roundOutline(x, y, radius * size, 12),
      from: from * size,
      length: (crown[index + 1]![0] - from) * size,
      colour: '#86a273',
    })),
  ]
  return { type: TREE_LAYER, name: 'Tree', bodies }
}

/**
 * The south-west corner and the surface of the lawn. The board subtracts these values from its
 * positions, so moving the lawn also shifts its pins and cameras: a height of 1.9 becomes 2.1 in
 * the model. The constant has to stay above `garden`, which reads it while the module loads.
 */
export const LAWN = { west: -3, south: -4.2, top: -0.2 }

/**
 * The lawn's box hangs below `LAWN.top`, so its surface lies at that height. The paths and the
 * terrace repeat -4.2 and -0.2 as plain numbers and have to be adjusted along with `LAWN`. The
 * paths rise to -0.14 and the terrace to -0.04, just under the ground floor at 0.
 */
export const garden: Thing[] = [
  gardenElement(
    'Lawn',
    boxBody([LAWN.west, LAWN.south, LAWN.top - 0.15, 18.4, 16.2, 0.15], '#9fb585'),
  ),
  gardenElement(
    'Paths',
    boxBody([1.6, -4.2, -0.2, 1.6, 4.05, 0.06], '#cbc4b8'),
    boxBody([10.2, -4.2, -0.2, 3.5, 3.45, 0.06], '#b9b4ab'),
  ),
  gardenElement('Terrace', boxBody([0.4, 8.75, -0.2, 5.4, 2.6, 0.16], '#c3a585')),
  tree(-1.7, 1.4, 1.15),
  tree(7.6, -2.6, 0.9),
  tree(12.6, 8.8, 1.3),
  tree(-1.5, 10.3, 1),
]
