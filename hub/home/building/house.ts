/*
 * Turns the measurements of a two-storey house with a garage and a pitched roof into the text of
 * an IFC file. Small helpers expand short arguments into walls, openings, rooms and coverings, and
 * three storey constants collect the results when the module loads. Heights inside a storey count
 * from its own floor, because the elevation is added when the model is written. `houseModel` then
 * passes the storeys to `writeModel`, which does the formatting.
 */
import { furniture, garden } from './furniture'
import {
  boxBody,
  rectangle,
  type Body,
  type Box,
  type Opening,
  type Point,
  type Wall,
} from './shapes'
import { writeModel, type Room, type Storey, type Thing } from './writeModel'

/*
 * The demonstration home, in metres: the front door lies south, the garage east. A wall's `from`
 * and `to` are the ends of its centre line.
 */

const OUTER = 0.3
const INNER = 0.12
/** Height from a floor to its ceiling, and from a floor to the floor above. */
const ROOM_HEIGHT = 2.55
/**
 * The 0.25 m between a ceiling and the floor above is the thickness of the slab there, so the two
 * heights must change with that in mind.
 */
export const STOREY_HEIGHT = 2.8

const OAK = '#c7a27a'
const TILE = '#c9cdca'
const STONE = '#b7b1a8'
const CONCRETE = '#f0eae0'
const ROOFING = '#8d5b4c'

/**
 * The `at` of an opening counts from `from`, not from the corner of a room. The front door, at
 * 2.55 in a wall that starts at -0.15, has its middle at 2.4 and reaches from 1.85 to 2.95.
 */
const outerWall = (name: string, from: Point, to: Point, ...openings: Opening[]): Wall => ({
  name,
  from,
  to,
  thickness: OUTER,
  height: ROOM_HEIGHT,
  openings,
})
const innerWall = (name: string, from: Point, to: Point, ...openings: Opening[]): Wall => ({
  ...outerWall(name, from, to, ...openings),
  thickness: INNER,
})
/**
 * The top stays 2.2 m above the floor, so a higher sill makes the window shorter: a sill of 1.3
 * leaves a height of 0.9. The sill must be lower than 2.2.
 */
const window = (at: number, width: number, sill = 0.9): Opening => ({
  kind: 'window',
  at,
  width,
  sill,
  height: 2.2 - sill,
})
const door = (at: number, width = 0.9): Opening => ({ kind: 'door', at, width, height: 2.1 })

/**
 * The corners go around the room in order, without the first one at the end, since the writer
 * closes the outline itself.
 */
const room = (name: string, ...outline: Point[]): Room => ({ name, outline, height: ROOM_HEIGHT })
/**
 * The covering is 0.02 thick and lies on the slab, whose top is at height 0. Several boxes make a
 * floor that is not rectangular, such as that of the landing.
 */
const floor = (
  name: string,
  colour: string,
  ...boxes: [number, number, number, number][]
): Thing => ({
  type: 'COVERING',
  name: `${name} Floor`,
  bodies: boxes.map(([x, y, dx, dy]) => boxBody([x, y, 0, dx, dy, 0.02], colour)),
})
const slab = (name: string, ...boxes: Box[]): Thing => ({
  type: 'SLAB',
  name,
  bodies: boxes.map((box) => boxBody(box, CONCRETE)),
})

/**
 * The south and north walls run to the outer corners, while the west and east walls stop at their
 * inner faces, 0.15 and 8.45. Otherwise two solids would fill the same corner.
 */
const groundFloor: Storey = {
  name: 'Ground Floor',
  elevation: 0,
  walls: [
    outerWall(
      'South Wall',
      [-0.15, 0],
      [10.15, 0],
      {
        kind: 'door',
        at: 2.55,
        width: 1.1,
        height: 2.15,
        colour: '#3f6f73',
      },
      window(4.75, 0.8, 1.3),
      window(7.95, 2.6),
    ),
    outerWall('North Wall', [-0.15, 8.6], [10.15, 8.6], window(3, 3.4, 0.05), window(8, 2, 1.05)),
    outerWall('West Wall', [0, 0.15], [0, 8.45], window(6.1, 2)),
    outerWall('East Wall', [10, 0.15], [10, 8.45], door(2.4), window(7.1, 1, 1.05)),
    innerWall('Hall Wall', [0.15, 3.9], [5.6, 3.9], door(2.5), { ...door(4.6), width: 0.8 }),
    innerWall('Utility Wall', [3.6, 0.15], [3.6, 3.84], door(2.9, 0.8)),
    innerWall('Dining Wall', [5.6, 0.15], [5.6, 8.45], {
      kind: 'passage',
      at: 4.5,
      width: 1.6,
      height: 2.2,
    }),
    outerWall('Garage South Wall', [10.15, -0.6], [13.9, -0.6], {
      kind: 'gate',
      at: 1.85,
      width: 2.8,
      height: 2.2,
      colour: '#8e9699',
    }),
    outerWall('Garage North Wall', [10.15, 5.4], [13.9, 5.4], window(1.9, 1.2, 1.3)),
    outerWall('Garage East Wall', [13.75, -0.45], [13.75, 5.25]),
  ],
  rooms: [
    room('Living Room', [0.15, 3.96], [5.54, 3.96], [5.54, 8.45], [0.15, 8.45]),
    room('Kitchen', [5.66, 4.9], [9.85, 4.9], [9.85, 8.45], [5.66, 8.45]),
    room('Dining Room', [5.66, 0.15], [9.85, 0.15], [9.85, 4.9], [5.66, 4.9]),
    room('Hall', [0.15, 0.15], [3.54, 0.15], [3.54, 3.84], [0.15, 3.84]),
    room('Utility Room', [3.66, 0.15], [5.54, 0.15], [5.54, 3.84], [3.66, 3.84]),
    room('Garage', [10.15, -0.45], [13.6, -0.45], [13.6, 5.25], [10.15, 5.25]),
  ],
  things: [
    slab('Foundation', [-0.15, -0.15, -0.2, 10.3, 8.9, 0.2], [10.15, -0.75, -0.2, 3.75, 6.3, 0.2]),
    floor('Living Room', OAK, [0.15, 3.84, 5.45, 4.61]),
    floor('Kitchen', TILE, [5.6, 4.9, 4.25, 3.55]),
    floor('Dining Room', OAK, [5.6, 0.15, 4.25, 4.75]),
    floor('Hall', STONE, [0.15, 0.15, 3.45, 3.69]),
    floor('Utility Room', TILE, [3.6, 0.15, 2, 3.69]),
    { type: 'STAIR', name: 'Stairs', bodies: stairSteps(14) },
    ...furniture.groundFloor,
    ...garden,
  ],
}

/**
 * The four boxes of the slab leave a hole from 0.15 to 1.2 eastwards and from 0.25 to 3.75
 * northwards. The stairs fill 0.2 to 1.15 and 0.3 to 3.75, so the hole and the steps must be moved
 * together.
 */
const upperFloor: Storey = {
  name: 'Upper Floor',
  elevation: STOREY_HEIGHT,
  walls: [
    outerWall(
      'South Wall',
      [-0.15, 0],
      [10.15, 0],
      window(2.3, 1),
      window(5.35, 0.8, 1.2),
      window(8.5, 1.6),
    ),
    outerWall('North Wall', [-0.15, 8.6], [10.15, 8.6], window(2.9, 2.2), window(8, 1.8)),
    outerWall('West Wall', [0, 0.15], [0, 8.45], window(6.1, 1.4)),
    outerWall('East Wall', [10, 0.15], [10, 8.45], window(6.1, 1.4)),
    innerWall('Bedroom Wall', [0.15, 3.9], [9.85, 3.9], door(2.5), door(6, 0.8)),
    innerWall('Nursery Wall', [5.6, 3.96], [5.6, 8.45]),
    innerWall('Bathroom Wall', [3.6, 2.7], [6.8, 2.7], door(1.6, 0.8)),
    innerWall('Landing Wall', [3.6, 0.15], [3.6, 2.76]),
    innerWall('Studio Wall', [6.8, 0.15], [6.8, 3.84], door(3.1, 0.8)),
  ],
  rooms: [
    room('Bedroom', [0.15, 3.96], [5.54, 3.96], [5.54, 8.45], [0.15, 8.45]),
    room("Mia's Room", [5.66, 3.96], [9.85, 3.96], [9.85, 8.45], [5.66, 8.45]),
    room('Bathroom', [3.66, 0.15], [6.74, 0.15], [6.74, 2.64], [3.66, 2.64]),
    room('Studio', [6.86, 0.15], [9.85, 0.15], [9.85, 3.84], [6.86, 3.84]),
    room(
      'Landing',
      ...([
        [0.15, 0.15],
        [3.54, 0.15],
        [3.54, 2.76],
        [6.74, 2.76],
        [6.74, 3.84],
        [0.15, 3.84],
      ] as const),
    ),
  ],
  things: [
    // The floor leaves a gap at the west wall, through which the stairs come up.
    slab(
      'Upper Floor',
      [1.2, -0.15, ROOM_HEIGHT - STOREY_HEIGHT, 8.95, 8.9, STOREY_HEIGHT - ROOM_HEIGHT],
      [-0.15, 3.75, ROOM_HEIGHT - STOREY_HEIGHT, 1.35, 5, STOREY_HEIGHT - ROOM_HEIGHT],
      [-0.15, -0.15, ROOM_HEIGHT - STOREY_HEIGHT, 1.35, 0.4, STOREY_HEIGHT - ROOM_HEIGHT],
      [-0.15, 0.25, ROOM_HEIGHT - STOREY_HEIGHT, 0.3, 3.5, STOREY_HEIGHT - ROOM_HEIGHT],
    ),
    {
      type: 'ROOF',
      name: 'Garage Roof',
      bodies: [boxBody([10.15, -0.85, ROOM_HEIGHT - STOREY_HEIGHT, 3.95, 6.5, 0.22], '#9aa88a')],
    },
    floor('Bedroom', OAK, [0.15, 3.84, 5.45, 4.61]),
    floor("Mia's Room", '#d3b48f', [5.6, 3.84, 4.25, 4.61]),
    floor('Bathroom', TILE, [3.6, 0.15, 3.2, 2.55]),
    floor('Studio', OAK, [6.8, 0.15, 3.05, 3.69]),
    floor('Landing', OAK, [1.2, 0.15, 2.4, 3.69], [3.6, 2.7, 3.2, 1.14]),
    ...furniture.upperFloor,
  ],
}

const EAVES = 0.55
/**
 * Metres that the roof rises for each metre towards the ridge.
 */
const PITCH = 0.62
/**
 * The ridge lies halfway between the centre lines of the south wall, at 0, and the north wall, at
 * 8.6.
 */
const middle = 4.3

const roof: Storey = {
  name: 'Roof',
  elevation: 2 * STOREY_HEIGHT,
  walls: [],
  rooms: [],
  things: [
    slab('Attic Floor', [
      -0.15,
      -0.15,
      ROOM_HEIGHT - STOREY_HEIGHT,
      10.3,
      8.9,
      STOREY_HEIGHT - ROOM_HEIGHT,
    ]),
    {
      type: 'ROOF',
      name: 'Roof',
      bodies: [-1, 1].map((side): Body => {
        // Both edges are 5 m from the ridge, at -0.7 and 9.3.
        const edge = middle + side * (middle + 0.15 + EAVES)
        // Starting at -0.341 lets the underside reach height 0 just above the outer face of the
        // wall.
        const low = -EAVES * PITCH
        // This gives -0.341 + 5 * 0.62 = 2.759, the same as the peak of the gables, 4.45 * 0.62,
        // so they end at the underside of the roof.
        const ridge = low + Math.abs(edge - middle) * PITCH
        return {
          outline: [
            [edge, low],
            [middle, ridge],
            [middle, ridge + 0.22],
            [edge, low + 0.22],
          ],
          from: -0.5,
          length: 11,
          upright: true,
          colour: ROOFING,
        }
      }),
    },
    {
      type: 'SLAB',
      name: 'Gables',
      bodies: [-0.15, 9.85].map((from) => ({
        outline: [
          [-0.15, 0],
          [8.75, 0],
          [middle, 4.45 * PITCH],
        ],
        from,
        length: OUTER,
        upright: true,
        colour: '#f3eee5',
      })),
    },
    { type: 'ROOF', name: 'Chimney', bodies: [boxBody([2.6, 5, 1.2, 0.6, 0.6, 2.2], '#b9a596')] },
  ],
}

/**
 * This has to remain a function declaration, because `groundFloor` calls it further up while the
 * module loads.
 */
function stairSteps(count: number): Body[] {
  // The floor above serves as the last step: 14 steps make 15 rises of about 0.187, and the top
  // step ends at about 2.61.
  const rise = STOREY_HEIGHT / (count + 1)
  // Each step is a block that stands on the floor. It is 0.265 deep but the next begins after
  // 0.245, so they overlap by 0.02.
  return Array.from({ length: count }, (_, index) => ({
    outline: rectangle(0.2, 0.3 + index * 0.245, 0.95, 0.265),
    from: 0,
    length: (index + 1) * rise,
    colour: '#b98f66',
  }))
}

export const houseModel = () => writeModel('Linden House', [groundFloor, upperFloor, roof])
